// All that a text layer's glyphs and their places are made from. Only values: the text worker gets a copy of it.
#pragma once

#include <cstdint>
#include <string>

#include "Scene/Text/Fonts/SharedFontData.h"
#include "Scene/Text/Fonts/SystemFontFace.h"
#include "Scene/Text/TextStyle.h"
#include "Utils/Linalg.h"

namespace zadaradud {

struct TextFont {
  std::string font;          // as the scene names it: a key such as "systemfont_arial", or a file
  std::string fontSource;    // "system" or "asset"
  std::string fontFamily;    // the key without its prefix, or the file as it was named
  std::string fontPath;      // on this machine, or in the wallpaper's file space
  std::string fontFaceName;  // of an installed font
  SystemFontFit fontFit;
  SharedFontData fontData;  // of an asset
};

struct TextLimits {
  float maxWidth = 500;
  std::int32_t maxRows = 1;
  bool limitWidth = false;  // lines wrap at maxWidth
  bool limitRows = false;
  bool limitUseEllipsis = false;  // marks where rows were left out
  bool blockAlign = false;        // wrapped lines are stretched to the full width

  friend bool operator==(const TextLimits&, const TextLimits&) = default;
};

struct TextLayerState : TextFont, TextLimits {
  std::string text;  // UTF-8
  std::string layerName;
  SharedFontData emojiFontData;  // where the wallpaper brings one
  float pointSize = 12;
  Vector2f appliedPadding;      // the padding while it applies, else none
  Vector2f padding;             // on each side
  bool paddingApplies = false;  // the text has a background, or goes through effects
  Vector2f spacing;             // added between glyphs and between lines
  std::string horizontalAlign = "left";
  std::string verticalAlign = "center";
  TextStyle style;
  bool distanceField = false;  // also without a style that needs it
  bool translucent = false;    // then overlaps would show
  bool depthTest = true;
  bool opaqueBackground = false;
  Vector3f backgroundColor;
  float backgroundBrightness = 1;
  std::string anchor = "none";  // the side of the screen that it keeps to

  // Kept by the TextLayer.
  bool dirty = false;
  bool glyphsDirty = false;    // new glyphs are wanted
  bool layoutPending = false;  // what is shown is of an older revision
  std::uint64_t revision = 0;
  std::string cacheIdentity;  // tells the layer from an earlier one of its name
};

inline bool TextUsesDistanceField(const TextLayerState& state) {
  return state.distanceField || TextStyleActive(state.style);
}

// Whether it would show where its letters overlap.
inline bool TextShowsOverlaps(const TextLayerState& state) {
  return !TextUsesDistanceField(state) || state.translucent || state.style.blur;
}

}  // namespace zadaradud
