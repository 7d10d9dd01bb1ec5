#pragma once

#include <algorithm>

#include "Utils/Linalg.h"

namespace zadaradud {

// One particle, in the space that its sub-system simulates in. A dead one keeps its slot until an emitter needs it.
struct Particle {
  Vector3f position;
  float random = 0;  // in [0, 1): its place within the ranges of operators
  // Seconds left. Some live for years, and a float of that size would not notice a frame.
  double lifetime = 1;
  // These three return to their initial values in every step, before the operators run.
  Vector3f color{1, 1, 1};
  float alpha = 1;
  float size = 1;          // across
  float initLifetime = 1;  // never 0 or less
  Vector3f velocity;
  Vector3f rotation;  // radians; z turns a sprite in its plane
  Vector3f initColor{1, 1, 1};
  float initAlpha = 1;
  float initSize = 1;
  bool justSpawned = true;  // until the end of its first step
  Vector3f angularVelocity;
  Vector3f previousPosition;  // before the last move, where an operator needs it

  bool Alive() const { return lifetime > 0; }
  // From 0 at birth to 1 at death, and 1 for a life that is no number.
  float LifeFraction() const { return static_cast<float>(1 - std::max(0.0, lifetime / initLifetime)); }
  void ResetLooks() {
    color = initColor;
    alpha = initAlpha;
    size = initSize;
  }
};

}  // namespace zadaradud
