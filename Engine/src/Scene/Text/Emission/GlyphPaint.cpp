#include "Scene/Text/Emission/GlyphPaint.h"

#include <algorithm>

namespace zadaradud {
namespace {

float Saturate(float x) { return std::clamp(x, 0.0f, 1.0f); }
Vector3f Rgb(const Vector4f& v) { return {v.x(), v.y(), v.z()}; }
Vector4f WithAlpha(const Vector3f& rgb, float alpha) { return {rgb.x(), rgb.y(), rgb.z(), alpha}; }

// Above 0 inside the ink, in ranges of the field.
float Inside(const AtlasSampler& field, float u, float v) {
  const Vector4f s = field.sample(u, v);
  return std::max(std::min(s.x(), s.y()), std::min(std::max(s.x(), s.y()), s.z())) - 0.5f;
}

float SoftEdge(float distance, float softness) {
  const float x = Saturate((distance + softness) / (2 * softness));
  return x * x * (3 - 2 * x);
}

}  // namespace

Vector4f GlyphPaint::At(GlyphPart part, float u, float v, float pixelRange) const {
  if (!distanceField) {
    const Vector4f s = colour.sample(u, v);
    return colorGlyph ? WithAlpha(Rgb(s), tint.w() * s.w()) : WithAlpha(Rgb(tint), tint.w() * s.x());
  }
  const float inside = Inside(shape, u, v), range = style.renderVar0.x(), outline = style.renderVar0.y();
  if (part == GlyphPart::Shadow) {
    const float edge = SoftEdge(range * inside + (style.outlineOn ? outline : 0), std::max(style.renderVar0.w(), 0.5f));
    return WithAlpha(Rgb(style.renderVar2), tint.w() * Saturate(style.renderVar3.x() * edge));
  }

  const float softness = std::max(style.blurOn ? style.renderVar0.z() : 0, 0.5f);
  const auto covered = [&](float d) {
    return style.blurOn || style.shadowOn ? SoftEdge(d, softness) : Saturate(d + 0.5f);
  };
  const float distance = (style.blurOn ? range : pixelRange) * inside;
  const float width = style.blurOn ? outline : outline * pixelRange / std::max(range, 1.0f);
  const float whole = style.outlineOn ? covered(distance + width) : 1, letter = whole * covered(distance);
  if (part == GlyphPart::Letter) return WithAlpha(Rgb(colorGlyph ? colour.sample(u, v) : tint), tint.w() * letter);
  return WithAlpha(Rgb(style.renderVar1), tint.w() * (whole - letter) / std::max(1 - tint.w() * letter, 1e-6f));
}

}  // namespace zadaradud
