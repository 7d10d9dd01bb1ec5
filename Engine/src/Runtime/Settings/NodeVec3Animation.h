// Three curves with one clock, for what has an x, a y and a z.
#pragma once

#include <array>
#include <memory>

#include "Runtime/Settings/ScalarAnimation.h"
#include "Utils/Linalg.h"

namespace zadaradud {

struct NodeVec3Animation {
  std::shared_ptr<ScalarAnimationPlayback> clock;  // also advanced by the runtime context; null stands at the start
  std::array<ScalarAnimation, 3> lanes;            // played once each: the clock does the repeating
  Vector3f offsets;                                // added to the curves

  Vector3f Value() const;
};

}  // namespace zadaradud
