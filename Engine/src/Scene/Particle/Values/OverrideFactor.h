#pragma once

#include <algorithm>
#include <memory>

#include "Scene/Parse/wpscene/ParticleInstanceoverride.h"

namespace zadaradud {

// A layer's changes to its particle file, which settings, keyframes and scripts write between steps. None of them lets
// a number in that is not finite.
using SharedParticleOverride = std::shared_ptr<const wpscene::ParticleInstanceoverride>;

// One number of it, as it is now. 1 where it doesn't apply.
class OverrideFactor {
 public:
  OverrideFactor() = default;
  OverrideFactor(const SharedParticleOverride& record, float wpscene::ParticleInstanceoverride::*field,
                 bool applies = true) {
    if (record && applies) value_ = {record, &(*record.*field)};
  }

  double operator()() const { return value_ ? *value_ : 1; }
  // As a speed of time, which never quite stands still.
  double AsRate() const { return std::max((*this)(), 0.01); }

 private:
  std::shared_ptr<const float> value_;
};

}  // namespace zadaradud
