#include "Scene/Text/TextStyle.h"

#include <algorithm>

#include "Scene/SceneMaterial.h"
#include "Scene/Text/FiniteOr.h"
#include "Scene/Text/Fonts/PointSize.h"
#include "Scene/Text/Glyphs/DistanceField.h"

namespace zadaradud {
namespace {

constexpr float kWidestSoftness = 6, kFarthestShadow = 6, kWidestOutline = 5.1000004f;

float AtLeast(float value, float least) { return std::max(FiniteOr(value, least), least); }

Vector4f ColourAnd(const Vector3f& colour, float fourth) {
  return {FiniteOr(colour.x(), 0), FiniteOr(colour.y(), 0), FiniteOr(colour.z(), 0), fourth};
}

}  // namespace

TextStyleUniforms TextStyleRenderVars(const TextStyle& style, float pointSize) {
  const float toField = kFieldPixelsPerEm / UsablePointSize(pointSize) * (72.0f / kDotsPerInch);
  const auto inField = [toField](bool on, float size, float most) { return on ? std::min(toField * size, most) : 0; };

  const float blur = inField(style.blur, AtLeast(style.blurSize, 0.01f), kWidestSoftness);
  float outline = inField(style.outline, AtLeast(style.outlineThickness, 1), kWidestOutline);
  if (outline + blur > kWidestOutline) outline = std::max(kWidestOutline - blur, 0.0f);
  const float softness = inField(style.dropShadow, AtLeast(style.dropShadowSize, 0.01f), kWidestSoftness);
  const float right = inField(style.dropShadow, FiniteOr(style.dropShadowOffset.x(), 0), kFarthestShadow);
  const float down = inField(style.dropShadow, FiniteOr(style.dropShadowOffset.y(), 0), kFarthestShadow);

  return {.renderVar0 = {kFieldRange, outline, blur, softness},
          .renderVar1 = ColourAnd(style.outlineColor, right),
          .renderVar2 = ColourAnd(style.dropShadowColor, down),
          .renderVar3 = {FiniteOr(style.dropShadowOpacity, 1), 0, 0, 0},
          .outlineOn = style.outline,
          .blurOn = style.blur,
          .shadowOn = style.dropShadow};
}

void SetTextStyleConstants(SceneMaterial& material, const TextStyleUniforms& uniforms) {
  material.constants["g_RenderVar0"] = uniforms.renderVar0;
  material.constants["g_RenderVar1"] = uniforms.renderVar1;
  material.constants["g_RenderVar2"] = uniforms.renderVar2;
  material.constants["g_RenderVar3"] = uniforms.renderVar3;
}

}  // namespace zadaradud
