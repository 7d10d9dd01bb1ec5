#include "Video/FramePacing.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zadaradud::video {
namespace {

constexpr std::uint64_t kIntervalsNeeded = 8;

// Of two periods, of which 0 is one that is not known.
double Shorter(double a, double b) { return a > 0 && b > 0 ? std::min(a, b) : std::max(a, b); }

}  // namespace

void VideoFramePacingEstimator::Reset(double metadataPeriod) {
  *this = {};
  if (metadataPeriod > 0 && std::isfinite(metadataPeriod)) metadataPeriod_ = metadataPeriod;
}

void VideoFramePacingEstimator::Observe(double seconds, std::uint64_t loop, std::uint64_t generation) {
  const auto before = std::exchange(last_, Picture{seconds, loop, generation});
  if (!before || before->loop != loop || before->generation != generation) return;
  const double interval = seconds - before->seconds;
  if (!(interval > 0 && std::isfinite(interval))) return;
  shortestInterval_ = Shorter(shortestInterval_, interval);
  ++intervals_;
}

double VideoFramePacingEstimator::PeriodSeconds() const {
  return intervals_ < kIntervalsNeeded ? 0 : Shorter(shortestInterval_, metadataPeriod_);
}

FrameSelection VideoFrameSelectionTracker::Observe(std::uint64_t serial) {
  if (serial == 0) return {};
  const std::uint64_t last = std::exchange(lastSerial_, serial);
  return {.isNew = serial != last, .repeated = serial == last, .skipped = serial > last ? serial - last - 1 : 0};
}

double ShortestMetadataPeriodSeconds(std::span<const FrameRateRatio> rates) {
  double shortest = 0;
  for (const auto [num, den] : rates) {
    if (num > 0 && den > 0) shortest = Shorter(shortest, static_cast<double>(den) / static_cast<double>(num));
  }
  return shortest;
}

}  // namespace zadaradud::video
