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

Vector4f Outlined(const GlyphPaint& paint, float u, float v, float pixelRange) {
  const TextStyleUniforms& style = paint.style;
  const float range = style.renderVar0.x(), outline = style.renderVar0.y();
  const float softness = std::max(style.blurOn ? style.renderVar0.z() : 0, 0.5f);
  const auto covered = [&](float d) {
    return style.blurOn || style.shadowOn ? SoftEdge(d, softness) : Saturate(d + 0.5f);
  };

  const float distance = (style.blurOn ? range : pixelRange) * Inside(paint.shape, u, v);
  const Vector3f base = Rgb(paint.colorGlyph ? paint.colour.sample(u, v) : paint.tint);
  if (!style.outlineOn) return WithAlpha(base, paint.tint.w() * covered(distance));
  const float width = style.blurOn ? outline : outline * pixelRange / std::max(range, 1.0f);
  const Vector3f rim = Rgb(style.renderVar1);
  return WithAlpha(rim + (base - rim) * covered(distance), paint.tint.w() * covered(distance + width));
}

Vector4f OverShadow(const Vector4f& glyph, const GlyphPaint& paint, float u, float v) {
  const TextStyleUniforms& style = paint.style;
  const float distance = style.renderVar0.x() * Inside(paint.shape, u - style.renderVar1.w() / paint.shape.width(),
                                                       v - style.renderVar2.w() / paint.shape.height());
  const float edge =
      SoftEdge(distance + (style.outlineOn ? style.renderVar0.y() : 0), std::max(style.renderVar0.w(), 0.5f));
  const float shadow = paint.tint.w() * Saturate(style.renderVar3.x() * edge) * (1 - glyph.w());
  const float alpha = glyph.w() + shadow;
  return WithAlpha((Rgb(glyph) * glyph.w() + Rgb(style.renderVar2) * shadow) * (1 / std::max(alpha, 1e-6f)), alpha);
}

}  // namespace

Vector4f GlyphPaint::At(float u, float v, float pixelRange) const {
  if (!distanceField) {
    const Vector4f s = colour.sample(u, v);
    return colorGlyph ? WithAlpha(Rgb(s), tint.w() * s.w()) : WithAlpha(Rgb(tint), tint.w() * s.x());
  }
  const Vector4f glyph = Outlined(*this, u, v, pixelRange);
  return style.shadowOn ? OverShadow(glyph, *this, u, v) : glyph;
}

}  // namespace zadaradud
