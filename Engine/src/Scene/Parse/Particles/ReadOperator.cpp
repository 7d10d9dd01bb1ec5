#include <algorithm>
#include <nlohmann/json.hpp>
#include <numbers>

#include "Scene/Parse/Particles/ParticleEntry.h"
#include "Scene/Particle/Operators/CollisionOperators.h"
#include "Scene/Particle/Operators/ControlpointOperators.h"
#include "Scene/Particle/Operators/ForceFields.h"
#include "Scene/Particle/Operators/LifeCurves.h"
#include "Scene/Particle/Operators/OwnOperators.h"

namespace zadaradud {
namespace {

using namespace particle_op;
using Entry = const ParticleEntry&;
using Op = ParticleOperatorOp;
using Numbers = Between<double>;

void DoNothing(const ParticleInfo&) {}

LifeEnvelope Envelope(Entry e) {
  return {e.Number("blendinstart", 0), e.Number("blendinend", 0), e.Number("blendoutstart", 1),
          e.Number("blendoutend", 1)};
}

Numbers StartToEnd(Entry e, const std::string& stem, const Numbers& fallback) {
  return {e.Number("start" + stem, fallback.min), e.Number("end" + stem, fallback.max)};
}

Numbers InnerToOuter(Entry e, const std::string& stem, const Numbers& fallback) {
  return e.Range(stem, fallback, "inner", "outer");
}

// Each particle by itself.

Op ReadMovement(Entry e) { return Movement{e.ReadVec3("gravity", {}), e.Number("drag", 0), e.Flag(0), e.Speed()}; }

Op ReadAngularMovement(Entry e) {
  return AngularMovement{e.ReadVec3("force", {}), e.Number("drag", 0), Envelope(e), e.Speed()};
}

Op ReadCapVelocity(Entry e) { return CapVelocity{e.Number("maxspeed", e.Sized(100, 1)), Envelope(e)}; }

Op ReadAlphaChange(Entry e) {
  return LifeCurves{.alpha = NumberChange{StartToEnd(e, "time", {0, 1}), StartToEnd(e, "value", {1, 0}), {}}};
}

Op ReadSizeChange(Entry e) {
  return LifeCurves{.size = NumberChange{StartToEnd(e, "time", {0, 1}), StartToEnd(e, "value", {1, 0}), e.Size()}};
}

Op ReadColourChange(Entry e) {
  return LifeCurves{.colour = ColourChange{StartToEnd(e, "time", {0, 1}),
                                           {e.ReadVec3("startvalue", {1, 1, 1}), e.ReadVec3("endvalue", {})},
                                           e.Tint()}};
}

Op ReadAlphaFade(Entry e) {
  return LifeCurves{.fade = AlphaFade{e.ReadKey("fadeintime", 0.5f), e.ReadKey("fadeouttime", 0.5f)}};
}

Oscillation Wave(Entry e, double mostFrequency, const Numbers& scale) {
  return {e.Range("frequency", {1, mostFrequency}), e.Range("scale", scale),
          e.Range("phase", {0, 2 * std::numbers::pi}), Envelope(e)};
}

Op ReadOscillateAlpha(Entry e) { return OscillateNumber{&Particle::alpha, Wave(e, 10, {0, 1})}; }

Op ReadOscillateSize(Entry e) { return OscillateNumber{&Particle::size, Wave(e, 10, {0.8, 1.2})}; }

Op ReadOscillatePosition(Entry e) {
  return OscillatePosition{Wave(e, 5, {0, e.Sized(10.0, 0.5)}), e.ReadVec3("mask", {1, 1, 0}), e.Speed()};
}

Op ReadInheritance(Entry e) {
  const std::optional<Inheritance> what = InheritSelector(e.Text("input", "setcoloropacity"));
  return what ? Op(InheritFromEvent{*what, Envelope(e)}) : DoNothing;
}

Op ReadRemap(Entry e) { return RemapValue{ParticleRemap::Read(e.json), Envelope(e)}; }

// Control points.

Op ReadAttract(Entry e) {
  return ControlpointAttract{
      .controlpoint = e.Controlpoint(),
      .scale = e.Number("scale", e.Sized(512, 20)),
      // Files have been saved with both spellings.
      .threshold = e.Number(e.json.contains("threshold") ? "threshold" : "threadhold", e.Sized(512, 5)),
      .gentle = e.Flag(1),
      .deleteWithin = e.Flag(0) ? std::optional(e.Number("deletethreshold", e.Sized(15.0, 0.5))) : std::nullopt,
      .envelope = Envelope(e),
      .speed = e.Speed()};
}

Op ReadReduceMovement(Entry e) {
  return ReduceMovementNear{e.Controlpoint(), InnerToOuter(e, "distance", e.Sized<Numbers>({100, 350}, {0.5, 1})),
                            InnerToOuter(e, "reduction", {100, 0}), Envelope(e)};
}

Op ReadMaintainDistance(Entry e) {
  return MaintainDistance{e.Controlpoint(), e.Number("distance", e.Sized(200, 1)), e.Number("variablestrength", 0),
                          Envelope(e)};
}

Op ReadMaintainBetween(Entry e) {
  return MaintainDistanceBetween{e.Controlpoint("controlpointstart", 0), e.Controlpoint("controlpointend", 1),
                                 Envelope(e)};
}

// Collisions.

CollisionResponse Response(Entry e) {
  using enum CollisionResponse::Behavior;
  const std::string behavior = e.Text("collisionbehavior", "bounce");
  CollisionResponse response{Bounce, e.Number("bouncefactor", 0.5), e.Flag(1), {}};
  if (behavior == "slide") response.behavior = Slide;
  if (behavior == "stop") response.behavior = Stop;
  if (behavior == "delete") response.behavior = Delete;
  if (e.Flag(0)) response.controlpoint = e.Controlpoint();
  return response;
}

Vector3d PlaneNormal(Entry e) { return linalg::Normalized(e.ReadVec3("plane", {0, 1, 0})); }

Op ReadPlane(Entry e) { return CollisionPlane{Response(e), PlaneNormal(e), e.Number("distance", e.Sized(-150, 0))}; }

Op ReadSphere(Entry e) {
  return CollisionSphere{Response(e), e.ReadVec3("origin", {0, e.Sized(-200.0, 0.0), 0}),
                         e.Number("radius", e.Sized(50, 1))};
}

Op ReadBounds(Entry e) { return CollisionBounds{Response(e)}; }

Op ReadQuad(Entry e) {
  const auto [width, height] = e.ReadKey("size", std::array<float, 2>{200, 200});
  return CollisionQuad{Response(e),
                       e.ReadVec3("origin", {0, e.Sized(-150.0, 0.0), 0}),
                       PlaneNormal(e),
                       e.ReadVec3("forward", {0, 0, 1}),
                       {width, height}};
}

Op ReadModel(Entry e) {
  const auto source = std::make_shared<ParticleCollisionModelSource>();
  e.context.layerLinks->slots.push_back({.capsules = source});
  return CollisionModel{Response(e), source};
}

// Force fields.

Op ReadTurbulence(Entry e) {
  const Numbers phase = e.Range("phase", {0, 0});
  return Turbulence{.force = e.Range("speed", e.Sized<Numbers>({500, 1000}, {1, 5})),
                    .timeScale = e.Number("timescale", e.Sized(20, 1)),
                    .scale = e.Number("scale", e.Sized(0.01, 0.5)),
                    .phaseSpread = phase.max - phase.min,
                    .mask = e.ReadVec3("mask", e.Sized<Vector3d>({1, 1, 0}, {1, 1, 1})),
                    .envelope = Envelope(e),
                    .gate = e.Gate(),
                    .speed = e.Speed(),
                    .rate = e.Rate()};
}

Swirl ReadSwirl(Entry e, std::size_t controlpoint) {
  return {.controlpoint = controlpoint,
          .axis = e.ReadVec3("axis", {0, 0, 1}),
          .fromAxis = e.Flag(0),
          .distance = InnerToOuter(e, "distance", e.Sized<Numbers>({500, 650}, {1, 2})),
          .force = InnerToOuter(e, "speed", {e.Sized(2500.0, 1.0), 0}),
          .gate = e.Gate(),
          .speed = e.Speed()};
}

Op ReadVortex(Entry e) {
  Swirl swirl = ReadSwirl(e, e.Controlpoint());
  if (linalg::SquaredNorm(swirl.axis) >= 0.001) swirl.axis = linalg::Normalized(swirl.axis);
  return Vortex{swirl, e.ReadVec3("offset", {})};
}

Op ReadVortexV2(Entry e) {
  VortexV2 vortex{.swirl = ReadSwirl(e, std::clamp(e.ReadKey("controlpoint", 0), 0, 7)),
                  .centreForce = e.Flag(1) ? e.Number("centerforce", 1) : 0,
                  .envelope = Envelope(e)};
  if (linalg::Norm(vortex.swirl.axis) < 0.001) vortex.swirl.axis = {0, 0, 1};
  if (e.Flag(2))
    vortex.ring = {e.Number("ringradius", e.Sized(300, 1)), e.Number("ringwidth", e.Sized(50.0, 0.2)),
                   e.Number("ringpulldistance", e.Sized(50.0, 0.25)), e.Number("ringpullforce", e.Sized(10.0, 0.05))};
  return vortex;
}

Op ReadBoids(Entry e) {
  return Boids{.separationThreshold = e.Number("separationthreshold", e.Sized(20.0, 0.02)),
               .neighborThreshold = e.Number("neighborthreshold", e.Sized(50.0, 0.2)),
               .separationFactor = e.Number("separationfactor", 15),
               .alignmentFactor = e.Number("alignmentfactor", 1),
               .cohesionFactor = e.Number("cohesionfactor", 2),
               .maxSpeed = e.Flag(0) ? std::optional(e.Number("maxspeed", e.Sized(500, 1))) : std::nullopt};
}

constexpr std::pair<std::string_view, Op (*)(Entry)> kReaders[] = {
    {"movement", ReadMovement},
    {"angularmovement", ReadAngularMovement},
    {"capvelocity", ReadCapVelocity},
    {"alphachange", ReadAlphaChange},
    {"sizechange", ReadSizeChange},
    {"colorchange", ReadColourChange},
    {"alphafade", ReadAlphaFade},
    {"oscillatealpha", ReadOscillateAlpha},
    {"oscillatesize", ReadOscillateSize},
    {"oscillateposition", ReadOscillatePosition},
    {"inheritvaluefromevent", ReadInheritance},
    {"remapvalue", ReadRemap},
    {"controlpointattract", ReadAttract},
    {"reducemovementnearcontrolpoint", ReadReduceMovement},
    {"maintaindistancetocontrolpoint", ReadMaintainDistance},
    {"maintaindistancebetweencontrolpoints", ReadMaintainBetween},
    {"collisionplane", ReadPlane},
    {"collisionsphere", ReadSphere},
    {"collisionbox", [](Entry) { return Op(DoNothing); }},  // accepted, and without effect
    {"collisionbounds", ReadBounds},
    {"collisionquad", ReadQuad},
    {"collisionmodel", ReadModel},
    {"turbulence", ReadTurbulence},
    {"vortex", ReadVortex},
    {"vortex_v2", ReadVortexV2},
    {"boids", ReadBoids},
};

}  // namespace

Op WPParticleParser::genParticleOperatorOp(const nlohmann::json& entry, const ParticleParseContext& context) {
  const std::string name = ParticleEntryName(entry);
  for (const auto& [known, read] : kReaders)
    if (name == known) return read({entry, context});
  LogInertOnce("operator", name);
  return DoNothing;
}

}  // namespace zadaradud
