#include "Scene/Particle/Values/OverrideTint.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Scene/Particle/ParticleMaths.h"

namespace zadaradud {

using namespace particle_maths;

Vector3d RgbToHsv(const Vector3d& rgb) {
  const auto [r, g, b] = rgb.data;
  const double value = std::max({r, g, b}), chroma = value - std::min({r, g, b});
  if (!(value > 0 && chroma > 0)) return {0, 0, std::max(value, 0.0)};
  const double sixths = r >= value ? (g - b) / chroma : g >= value ? (b - r) / chroma + 2 : (r - g) / chroma + 4;
  return {sixths / 6 - std::floor(sixths / 6), chroma / value, value};
}

Vector3d HsvToRgb(const Vector3d& hsv) {
  const auto [hue, s, v] = hsv.data;
  const double sixths = std::isfinite(hue) ? (hue - std::floor(hue)) * 6 : 0, f = sixths - std::floor(sixths);
  const double p = v * (1 - s), q = v * (1 - s * f), t = v * (1 - s * (1 - f));
  const Vector3d sectors[] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
  return sectors[static_cast<int>(sixths) % 6];
}

std::optional<Vector3d> OverrideColour(const SharedParticleOverride& record) {
  if (!record || !record->enabled) return std::nullopt;
  if (record->hasColor) return Wide(record->color) * (1.0 / 255);
  if (record->hasColorn && record->colorn[0] >= 0) return Wide(record->colorn);
  return std::nullopt;
}

OverrideTint::OverrideTint(SharedParticleOverride record, const ParticleColorDefinition& definition)
    : record_(definition.present ? std::move(record) : nullptr),
      definitionColor_(Wide(definition.color)),
      definitionHsv_(RgbToHsv(definitionColor_)) {}

std::optional<OverrideTint::TintShift> OverrideTint::Shifted() const {
  const std::optional<Vector3d> chosen = OverrideColour(record_);
  if (!chosen) return std::nullopt;
  const Vector3d difference = *chosen - definitionColor_;
  if (std::ranges::all_of(difference.data, [](double d) { return std::abs(d) < 0.9 / 255; })) return std::nullopt;
  return TintShift{*chosen, RgbToHsv(*chosen) - definitionHsv_};
}

Vector3d OverrideTint::Moved(const Vector3d& rgb, const Vector3d& delta) {
  const Vector3d hsv = RgbToHsv(rgb) + delta;
  return HsvToRgb({hsv[0], Clamp01(hsv[1]), Clamp01(hsv[2])});
}

}  // namespace zadaradud
