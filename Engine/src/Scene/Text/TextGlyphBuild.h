// All that is needed to draw a text: a rectangle for each glyph, and the pictures that they show parts of.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "Scene/Text/TextLayerLayout.h"

namespace zadaradud {

struct TextGlyphQuad {
  float x0 = 0, y0 = 0, x1 = 0, y1 = 0;  // from the layer's origin; y0 is the bottom
  float s0 = 0, t0 = 0, s1 = 0, t1 = 0;  // in the atlas, from 0 to 1; t0 is the top
};

struct TextAtlasPicture {
  std::uint32_t width = 0, height = 0;
  bool fourChannels = false;
  std::shared_ptr<const std::vector<std::uint8_t>> pixels;  // from the top; never written again, so any thread may read

  bool present() const { return width != 0 && pixels; }
};

struct TextGlyphBuild {
  TextLayerLayout layout;
  bool distanceField = false;  // the atlas holds those, not coverage
  std::vector<TextGlyphQuad> glyphs;
  std::vector<TextGlyphQuad> colorGlyphs;  // emoji; the same coordinates hold in both pictures
  std::vector<TextGlyphQuad> rims;         // from which outlines and shadows are drawn; of distance fields only
  TextAtlasPicture atlas;
  TextAtlasPicture colorAtlas;  // absent without colour glyphs
};

}  // namespace zadaradud
