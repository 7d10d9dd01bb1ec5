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

RopeStation StationOf(const Particle& p, const Vector3d& position, double picture = 0) {
  return {
      {position[0], position[1], position[2], picture}, {p.color[0], p.color[1], p.color[2], p.alpha}, p.size * 0.5};
}

// At many births a second, several fall into one frame and have one age. Where they lie apart, they share the time
// until the next birth by their distances.
void ShareAges(std::span<RopeStation> stations) {
  const auto age = [&](std::size_t i) -> double& { return stations[i].place[3]; };
  const auto wayTo = [&](std::size_t i) {
    return std::sqrt(SquaredDistance(stations[i - 1].place, stations[i].place));
  };
  for (std::size_t first = 0, next; first + 1 < stations.size(); first = next) {
    double whole = wayTo(next = first + 1), gone = 0;
    while (next + 1 < stations.size() && age(first) - age(next) < 1e-6) whole += wayTo(++next);
    for (std::size_t i = first + 1; i < next && whole > 0; ++i) {
      gone += wayTo(i);
      age(i) = Mix(age(first), age(next), gone / whole);
    }
  }
}

// The picture reaches from the source of the particles to their end and rests there, or it would jump with every birth
// and every death. Until the first particle has come to its end, it reaches as far as that one, and once none are born
// any more, it leaves with the last. One that scrolls stays with the particles from the start.
void LayPictureByAge(const ParticleInstance& instance, const RopeUv& uv, double lifetime,
                     std::span<RopeStation> stations) {
  const double first = instance.sinceFirstBirth, last = uv.scrolling ? 0 : instance.sinceEmission;
  const double start = uv.scrolling ? first : std::min(first, lifetime + last);
  const double length = std::max(uv.scrolling ? lifetime : start - last, 1e-6);
  ShareAges(stations);
  for (RopeStation& station : stations) station.place[3] = uv.scale * (start - station.place[3]) / length;
  const double passed = uv.scrolling && !stations.empty() ? std::floor(stations.front().place[3]) : 0;
  for (RopeStation& station : stations) station.place[3] -= passed;
}

void WriteRope(const ParticleInstance& instance, const ParticleRenderScale& scale, std::vector<RopeStation>& stations,
               RopeStrip& strip) {
  stations.clear();
  double age = HUGE_VAL;
  for (const Particle& p : instance.particles) {
    if (!p.Alive()) continue;
    age = std::min(age, p.initLifetime - p.lifetime);  // what an operator ends looks older than it is
    stations.push_back(StationOf(p, Wide(p.position) + Wide(OriginOf(instance, scale)), age));
  }
  if (const double lifetime = scale.FlowLifetime(); lifetime > 0) {
    LayPictureByAge(instance, scale.uv, lifetime, stations);
    strip.Write(stations, std::nullopt, false);
    return;
  }
  const double pieces = strip.PiecesPerGap(), gaps = static_cast<double>(stations.size()) - 1;
  strip.Write(stations,
              RopeTexture{gaps * pieces / scale.uv.scale, scale.uv.scrolling ? pieces * instance.deathCount : 0},
              false);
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
    const double length = scale.uv.scrolling ? pieces * ring - 1 : pieces * (trails.Count(slot) - 1.0);
    strip.Write(stations, RopeTexture{length / scale.uv.scale}, tapered);
  }
}

}  // namespace

double RopeFlow::Lifetime() const {
  const double seconds = lifetime * lifetimeFactor(), untilFull = maxCount / (rate * rateFactor());
  return rate > 0 && std::min(emitsFor, untilFull) >= seconds / 4 ? seconds : 0;
}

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
