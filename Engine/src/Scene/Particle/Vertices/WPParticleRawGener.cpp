#include "Scene/Particle/Vertices/WPParticleRawGener.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Scene/Particle/Vertices/RopeStrip.h"

namespace zadaradud {
namespace {

using namespace particle_maths;

// Four floats in one register: a sprite's vertices are the bulk of all that particles write.
using Attribute = float __attribute__((vector_size(16), aligned(4), may_alias));

Vector3f OriginOf(const ParticleInstance& instance, const ParticleRenderScale& scale) {
  return scale.worldSpace ? Vector3f{} : instance.origin;
}

template <bool thick>
float* WriteSprite(const Particle& p, const Vector3f& origin, const ParticleSheetPlay& sheet, float* to) {
  const Attribute place{p.position[0] + origin[0], p.position[1] + origin[1], p.position[2] + origin[2], 0};
  const Attribute shape{0, 0, p.rotation[2], p.size * 0.5f}, tilt{p.rotation[0], p.rotation[1], 0, 0};
  const Attribute colour{p.color[0], p.color[1], p.color[2], p.alpha};
  Attribute motion{p.velocity[0], p.velocity[1], p.velocity[2], p.random};
  if (thick && !sheet.randomFrame) motion[3] = sheet.runsPerLife * p.LifeFraction();

  Attribute* out = reinterpret_cast<Attribute*>(to);
  const auto corner = [&](float u, float v) {
    *out++ = place;
    *out++ = shape + Attribute{u, v, 0, 0};
    *out++ = colour;
    if (thick) *out++ = motion;
    *out++ = tilt;
  };
  corner(0, 1);
  corner(1, 1);
  corner(1, 0);
  corner(0, 0);
  return reinterpret_cast<float*>(out);
}

template <bool thick>
std::size_t WriteSprites(ParticleInstances instances, const ParticleRenderScale& scale, std::span<float> vertices) {
  float* out = vertices.data();
  const float* const end = out + vertices.size();
  const ParticleSheetPlay sheet = scale.sheet;
  std::size_t needed = 0;
  for (const auto& instance : instances) {
    if (!instance->HasLiveParticles()) continue;
    const Vector3f origin = OriginOf(*instance, scale);
    for (const Particle& particle : instance->particles) {
      if (!particle.Alive()) continue;
      ++needed;
      if (out != end) out = WriteSprite<thick>(particle, origin, sheet, out);
    }
  }
  return needed;
}

RopeStation StationOf(const Particle& p, const Vector3d& position) {
  return {position, {p.color[0], p.color[1], p.color[2], p.alpha}, p.size * 0.5};
}

// A rope gains at most one particle in a frame, however many are asked for.
RopeTexture TextureOfRope(const ParticleInstance& instance, double stations, double pieces, double youngestAge,
                          const ParticleRenderScale& scale) {
  double rate = scale.emitRate;
  if (stations < rate * scale.meanLifetime && scale.frameRate != 0) rate = std::min<double>(rate, scale.frameRate);
  const double expected = rate * scale.meanLifetime, fullExtent = (expected - 1) / scale.uv.scale;
  if (scale.uv.scrolling) return {fullExtent, pieces * instance.deathCount};
  if (scale.uv.smoothing && expected > 0 && stations >= expected - 1)
    return {fullExtent, (Clamp01(youngestAge * rate) - 1) * pieces};
  return {stations / scale.uv.scale, 0};
}

void WriteRope(const ParticleInstance& instance, const ParticleRenderScale& scale, std::vector<RopeStation>& stations,
               RopeStrip& strip) {
  stations.clear();
  double youngestAge = HUGE_VAL;
  for (const Particle& p : instance.particles) {
    if (!p.Alive()) continue;
    stations.push_back(StationOf(p, Wide(p.position) + Wide(OriginOf(instance, scale))));
    youngestAge = std::min(youngestAge, p.initLifetime - p.lifetime);
  }
  const auto count = static_cast<double>(stations.size());
  strip.Write(stations, TextureOfRope(instance, count, strip.PiecesPerGap(), youngestAge, scale), false);
}

void Taper(std::span<RopeStation> stations, double ringLength, const ParticleRenderScale& scale) {
  double age = Clamp01(scale.trailFraction) - 1;
  for (RopeStation& station : stations) {
    const double taper = std::sin(Clamp01(age++ / ringLength) * 3.141);
    if (scale.fadeAlpha) station.colour[3] *= taper;
    if (scale.fadeSize) station.halfWidth *= taper;
  }
}

void WriteTrails(const ParticleInstance& instance, const ParticleRenderScale& scale, std::vector<RopeStation>& stations,
                 RopeStrip& strip) {
  const ParticleTrails& trails = instance.trails;
  const double pieces = strip.PiecesPerGap(), ring = trails.RingLength();
  const bool tapered = scale.uv.scrolling && (scale.fadeAlpha || scale.fadeSize);
  for (std::size_t slot = 0; slot < std::min(instance.particles.size(), trails.Slots()); ++slot) {
    const Particle& p = instance.particles[slot];
    // One that a script has only just emitted would show the trail of whoever had its slot before.
    if (!p.Alive() || p.justSpawned) continue;
    stations.assign(1, StationOf(p, Wide(p.position) + Wide(OriginOf(instance, scale))));
    for (std::uint32_t age = 0; age < trails.Count(slot); ++age)
      stations.push_back(StationOf(p, Wide(trails.Sample(slot, age))));
    if (tapered) Taper(stations, ring, scale);
    const double extent = scale.uv.scrolling ? (pieces * ring - 1) / scale.uv.scale / pieces + 1
                                             : trails.Count(slot) / double(scale.uv.scale);
    strip.Write(stations, {extent, 0}, tapered);
  }
}

}  // namespace

std::size_t WPParticleRawGener::GenGLData(ParticleInstances instances, const ParticleLayout& layout,
                                          const ParticleRenderScale& scale, std::span<float> vertices) {
  if (!layout.IsRope()) return (layout.thick ? WriteSprites<true> : WriteSprites<false>)(instances, scale, vertices);

  static thread_local std::vector<RopeStation> stations;
  RopeStrip strip(layout, vertices);
  for (const auto& instance : instances)
    if (instance->HasLiveParticles())
      (layout.kind == ParticleRendererKind::Rope ? WriteRope : WriteTrails)(*instance, scale, stations, strip);
  return strip.Needed();
}

}  // namespace zadaradud
