#include "Scene/Particle/Initializers/ValueInitializers.h"

#include <algorithm>
#include <cmath>

#include "Utils/Random.h"

namespace zadaradud::particle_init {
namespace {

using namespace particle_maths;

double Share(double exponent) {
  const double share = Random::get(0, 1);
  return exponent == 1 ? share : std::pow(share, exponent);
}

void Tint(Particle& particle, const Vector3d& colour) { particle.color = Narrow(Times(Wide(particle.color), colour)); }

Between<double> Around(double middle, const Between<double>& like) {
  const double reach = std::min(std::abs(like.max - like.min), 1.0) / 2;
  return {Clamp01(middle - reach), Clamp01(middle + reach)};
}

// Whole turns are divided evenly; a part of the circle has a hue at both of its ends.
double DrawHue(const Between<double>& range, std::int32_t steps) {
  if (steps <= 1) return range.min;
  const double width = range.max == range.min ? 1 : range.max - range.min, turns = std::round(width);
  const bool whole = turns != 0 && std::abs(width - turns) <= 1.0 / 360;
  return range.min + width / (whole ? steps : steps - 1) * Random::pick(0, steps - 1);
}

}  // namespace

double Draw(const Between<double>& range, double exponent) { return range.At(Share(exponent)); }

Vector3d Draw(const Between<Vector3d>& range, double exponent) {
  Vector3d drawn;
  for (int axis = 0; axis < 3; ++axis) drawn[axis] = Mix(range.min[axis], range.max[axis], Share(exponent));
  return drawn;
}

void RandomLifetime::operator()(Particle& particle, const ParticleSpawnContext&) const {
  // Thirty thousand years are for ever, and still leave room to tell frames apart.
  constexpr double kForEver = 1e12;
  const double seconds = std::min(std::max(0.001, factor() * Draw(range, exponent)), kForEver);
  particle.lifetime = particle.initLifetime = static_cast<float>(seconds);
}

void RandomFactor::operator()(Particle& particle, const ParticleSpawnContext&) const {
  Scale(particle.*field, Draw(range, exponent));
}

void RandomVector::operator()(Particle& particle, const ParticleSpawnContext& context) const {
  const Vector3d drawn = Draw(range, exponent);
  Add(particle.*field, field == &Particle::velocity ? context.emitRotation * drawn : drawn);
}

void RandomColour::operator()(Particle& particle, const ParticleSpawnContext&) const {
  Between<Vector3d> colours = range;
  if (const auto shift = tint.Shifted())
    colours = {OverrideTint::Moved(range.min, shift->delta), OverrideTint::Moved(range.max, shift->delta)};
  Tint(particle, colours.At(Share(exponent)));
}

void RandomHsvColour::operator()(Particle& particle, const ParticleSpawnContext&) const {
  Between<double> hues = hue, saturations = saturation, values = value;
  if (const auto shift = tint.Shifted()) {
    const Vector3d chosen = RgbToHsv(shift->color);
    const double width = hue.max - hue.min, start = hueSteps >= 2 ? chosen[0] - width / 2 : chosen[0];
    hues = {start, start + width};
    saturations = Around(chosen[1], saturation);
    values = Around(chosen[2], value);
  }
  Tint(particle, HsvToRgb({DrawHue(hues, hueSteps), Draw(saturations), Draw(values)}));
}

void ColourFromList::operator()(Particle& particle, const ParticleSpawnContext&) const {
  Vector3d hsv = RgbToHsv(colours[Random::pick(0, static_cast<int>(colours.size()) - 1)]);
  for (int i = 0; i < 3; ++i) {
    const Between<double> range{std::max(hsv[i] - noise[i], 0.0), std::min(hsv[i] + noise[i], 1.0)};
    hsv[i] = range.max > range.min ? Draw(range) : range.min;
  }
  Vector3d colour = HsvToRgb(hsv);
  if (const auto shift = tint.Shifted())
    colour = OverrideTint::Moved(colour, RgbToHsv(shift->color) - RgbToHsv(colours.front()));
  Tint(particle, colour);
}

void ApplyOverride::operator()(Particle& particle, const ParticleSpawnContext&) const {
  if (!record || !record->enabled) return;
  Scale(particle.alpha, record->alpha);
  Scale(particle.size, size());
  Scale(particle.velocity, speed());
  if (!fileHasColour) {
    if (const auto colour = OverrideColour(record)) particle.color = Narrow(*colour);
  } else if (legacyVersion && applyColor) {
    if (const auto shift = tint.Shifted()) Tint(particle, shift->color);
  }
  if (applyColor && record->brightnessSet) Scale(particle.color, record->brightness);
}

}  // namespace zadaradud::particle_init
