#pragma once

#include "Runtime/Events/HostInput.h"

namespace zadaradud::testing {

// Puts the pointer over a point of the flat canvas, in a window of the canvas's shape.
inline void PointAt(HostInput& input, float x, float y) {
  const Vector2f canvas = input.hostContext().canvasSize;
  input.SetCursorInput(x / canvas.x(), 1 - y / canvas.y());
}

}  // namespace zadaradud::testing
