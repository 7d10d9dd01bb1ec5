#include "Runtime/Texts/TextScreenAnchor.h"

#include <utility>

#include "Runtime/Events/HostInput.h"

namespace zadaradud {

TextScreenAnchor ParseTextScreenAnchor(std::string_view word) {
  using enum TextScreenAnchor;
  static constexpr std::pair<std::string_view, TextScreenAnchor> kWords[] = {
      {"center", Center},           {"top", Top},       {"topright", TopRight},     {"right", Right},
      {"bottomright", BottomRight}, {"bottom", Bottom}, {"bottomleft", BottomLeft}, {"left", Left},
      {"topleft", TopLeft}};
  for (const auto& [known, anchor] : kWords)
    if (known == word) return anchor;
  return None;
}

Vector2f TextScreenAnchorOffset(TextScreenAnchor anchor, const PresentedMargins& margins) {
  const float middleX = (margins.left - margins.right) / 2;
  const float middleY = (margins.bottom - margins.top) / 2;
  switch (anchor) {
    case TextScreenAnchor::None:
      break;
    case TextScreenAnchor::Center:
      return {middleX, middleY};
    case TextScreenAnchor::Top:
      return {middleX, -margins.top};
    case TextScreenAnchor::TopRight:
      return {-margins.right, -margins.top};
    case TextScreenAnchor::Right:
      return {-margins.right, middleY};
    case TextScreenAnchor::BottomRight:
      return {-margins.right, margins.bottom};
    case TextScreenAnchor::Bottom:
      return {middleX, margins.bottom};
    case TextScreenAnchor::BottomLeft:
      return {margins.left, margins.bottom};
    case TextScreenAnchor::Left:
      return {margins.left, middleY};
    case TextScreenAnchor::TopLeft:
      return {margins.left, -margins.top};
  }
  return {};
}

}  // namespace zadaradud
