#include "Scene/Particle/Values/AudioGate.h"

#include <algorithm>
#include <cmath>

namespace zadaradud {

double AudioGate::Level() const {
  if (!Listens()) return 1;
  const auto [low, high] = bounds;
  if (!source || !std::isfinite(exponent) || !std::isfinite(low) || !std::isfinite(high)) return 0;

  const auto& channels = source().bands16;
  const auto& bands = mode == 1 ? channels.left : mode == 2 ? channels.right : channels.average;
  const int first = std::clamp(bandStart, 0, 15), last = std::clamp(bandEnd, first, 15);
  float peak = 0;
  for (int band = first; band <= last; ++band) {
    if (!std::isfinite(bands[band])) return 0;
    peak = std::max(peak, bands[band]);
  }
  if (peak <= 0 || peak <= low) return 0;
  const float open = high > low ? std::min((peak - low) / (high - low), 1.0f) : 1;
  return std::pow(open * open * (3 - 2 * open), std::max(exponent, 0.0f));
}

}  // namespace zadaradud
