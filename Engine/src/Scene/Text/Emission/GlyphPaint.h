// The font shaders (Assets/shaders/fonts/glyph.frag), for the processor.
#pragma once

#include "Scene/Text/Emission/AtlasSampler.h"
#include "Scene/Text/TextMesh.h"
#include "Scene/Text/TextStyle.h"

namespace zadaradud {

struct GlyphPaint {
  AtlasSampler shape;   // the material's first texture
  AtlasSampler colour;  // its second, or the first again
  Vector4f tint;
  TextStyleUniforms style;
  bool distanceField = false;
  bool colorGlyph = false;

  // With straight alpha. pixelRange is the distance range of the field in units of the layer.
  Vector4f At(GlyphPart part, float u, float v, float pixelRange) const;
};

}  // namespace zadaradud
