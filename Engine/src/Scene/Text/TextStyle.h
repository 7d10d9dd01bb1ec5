// Outline, blur and shadow of a text. All three are drawn from the distance fields of its glyphs.
#pragma once

#include "Utils/Linalg.h"

namespace zadaradud {

struct SceneMaterial;

// Sizes are in the layer's units.
struct TextStyle {
  bool outline = false;
  float outlineThickness = 4;
  Vector3f outlineColor;
  bool blur = false;
  float blurSize = 6;
  bool dropShadow = false;
  float dropShadowSize = 6;
  float dropShadowOpacity = 1;
  Vector2f dropShadowOffset{4, 4};  // to the right and downwards
  Vector3f dropShadowColor;
};

// The style as the font shaders take it, with sizes in pixels of the distance field.
struct TextStyleUniforms {
  Vector4f renderVar0;  // distance range, outline width, blur width, shadow softness
  Vector4f renderVar1;  // outline colour, shadow offset x
  Vector4f renderVar2;  // shadow colour, shadow offset y
  Vector4f renderVar3;  // shadow opacity
  bool outlineOn = false;
  bool blurOn = false;
  bool shadowOn = false;
};

inline bool TextStyleActive(const TextStyle& style) { return style.outline || style.blur || style.dropShadow; }

// Widths are held to what the margin of a glyph's field can show.
TextStyleUniforms TextStyleRenderVars(const TextStyle& style, float pointSize);

void SetTextStyleConstants(SceneMaterial& material, const TextStyleUniforms& uniforms);

}  // namespace zadaradud
