// Reads an animation where an animation layer stands in it.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <span>

#include "Scene/Puppet/PoseMath.h"
#include "Scene/Puppet/WPPuppet.h"

namespace zadaradud {

// A place between two frames.
struct FramePair {
  std::int64_t first = 0, second = 0;  // neither is negative
  double fraction = 0;

  bool Within(std::size_t frames) const { return static_cast<std::size_t>(std::max(first, second)) < frames; }

  // Nothing where the curve is too short, or not finite.
  std::optional<double> Sample(std::span<const float> curve) const {
    if (!Within(curve.size())) return std::nullopt;
    const double value = curve[first] + (double{curve[second]} - curve[first]) * fraction;
    return std::isfinite(value) ? std::optional(value) : std::nullopt;
  }
  Vector3d Lerp(const Vector3f& a, const Vector3f& b) const {
    return a.Cast<double>() * (1 - fraction) + b.Cast<double>() * fraction;
  }
};

// What an animation layer adds to a pose.
struct LayerSample {
  const WPPuppet::Animation* animation = nullptr;  // of a clip, the one that it is cut from
  FramePair frames;                                // in that one
  double weight = 0;
  bool additive = false;
};

}  // namespace zadaradud
