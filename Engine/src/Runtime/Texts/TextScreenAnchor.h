// The side or corner of the screen that a text keeps to, however much of the canvas the screen shows.
#pragma once

#include <cstdint>
#include <string_view>

#include "Utils/Linalg.h"

namespace zadaradud {

struct PresentedMargins;

enum class TextScreenAnchor : std::int32_t {
  None = 0,
  Center = 1,
  Top = 2,
  TopRight = 3,
  Right = 4,
  BottomRight = 5,
  Bottom = 6,
  BottomLeft = 7,
  Left = 8,
  TopLeft = 9,
};

// "top", "bottomleft" and so on, in lower case; any other word is none.
TextScreenAnchor ParseTextScreenAnchor(std::string_view word);

// How far the text moves from its place on the canvas.
Vector2f TextScreenAnchorOffset(TextScreenAnchor anchor, const PresentedMargins& margins);

}  // namespace zadaradud
