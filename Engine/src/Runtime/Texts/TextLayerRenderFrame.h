// The card of a text layer, around the layer's origin.
#pragma once

#include "Utils/Linalg.h"

namespace zadaradud {

struct TextLayerRenderBounds {
  float left = 0, right = 0, bottom = 0, top = 0;
};

struct TextLayerRenderFrame {
  TextLayerRenderBounds bounds;
  Vector2f size;
  Vector2f center;
};

}  // namespace zadaradud
