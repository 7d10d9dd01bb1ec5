#include <algorithm>
#include <numbers>
#include <sstream>

#include "Scene/Parse/Particles/ParticleEntry.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Particle/Initializers/MotionInitializers.h"
#include "Scene/Particle/Values/Inherit.h"

namespace zadaradud {
namespace {

using namespace particle_init;
using nlohmann::json;
using Entry = const ParticleEntry&;

constexpr Vector3d kWhite{1, 1, 1};

void DoNothing(Particle&, const ParticleSpawnContext&) {}

double Exponent(Entry e) { return e.Number("exponent", 1); }

Vector3d Direction(Entry e, const char* key, const Vector3d& fallback) {
  const Vector3d read = e.ReadVec3(key, fallback);
  return linalg::Norm(read) > 0 ? linalg::Normalized(read) : fallback;
}

Between<Vector3d> ColourRange(Entry e) {
  const auto [min, max] = e.VectorRange("", {{}, kWhite * 255});
  return {min * (1.0 / 255), max * (1.0 / 255)};
}

RandomHsvColour ReadHsvColour(Entry e) {
  return {e.Range("hue", {0, 1}), e.Range("saturation", {0.5, 1}), e.Range("value", {0.5, 1}), e.ReadKey("huesteps", 6),
          e.Tint()};
}

// Up to the first part of a text that is no number.
void AppendNumbers(const json& text, std::vector<double>& numbers) {
  if (!text.is_string()) return;
  std::istringstream stream(text.get<std::string>());
  for (double number = 0; stream >> number;) numbers.push_back(number);
}

std::vector<Vector3d> ColoursOf(const std::vector<double>& numbers) {
  std::vector<Vector3d> colours;
  for (std::size_t i = 0; i + 3 <= numbers.size(); i += 3)
    colours.push_back({numbers[i], numbers[i + 1], numbers[i + 2]});
  return colours.empty() ? std::vector{kWhite} : colours;
}

std::vector<Vector3d> ColourEntries(const json& entry) {
  const json& colours = wpscene::UnwrapSetting(wpscene::Member(entry, "colors"));
  std::vector<double> numbers;
  AppendNumbers(colours, numbers);
  for (std::size_t i = 0; colours.is_array() && i < colours.size(); ++i) {
    if (colours[i].is_number()) numbers.push_back(colours[i].get<double>());
    AppendNumbers(colours[i], numbers);
  }
  return ColoursOf(numbers);
}

// Only a text counts here.
Vector3d FirstListedColour(const json& entry) {
  const json& colours = wpscene::Member(entry, "colors");
  std::vector<double> numbers;
  AppendNumbers(colours.is_array() && !colours.empty() ? colours[0] : colours, numbers);
  return ColoursOf(numbers).front();
}

Sequence ReadSequence(Entry e, double step, Sequence::AtEnd unlessMirrored) {
  const Vector3d bounds = e.ReadVec3("bounds", {0, 1, 0});
  const bool mirrored = e.Text("limitbehavior", "repeat") == "mirror";
  return {step, mirrored ? Sequence::AtEnd::Mirror : unlessMirrored, {bounds.x(), bounds.y()}};
}

ParticleInitOp ReadTurbulentVelocity(Entry e) {
  return TurbulentVelocity{.scale = e.Number("scale", 1),
                           .timeScale = e.Number("timescale", 1),
                           .offset = e.Number("offset", 0),
                           .speed = e.Range("speed", {100, 250}),
                           .phase = e.Range("phase", {0, 0}),
                           .forward = Direction(e, "forward", {0, 1, 0}),
                           .axis = Direction(e, "right", {0, 0, 1}),
                           .gate = e.Gate(),
                           .rate = e.Rate()};
}

ParticleInitOp ReadNoiseOffset(Entry e) {
  const Vector3d directions = e.ReadVec3("directions", e.Sized<Vector3d>({1, 1, 0}, {1, 1, 1}));
  return NoiseOffset{.reach = directions * e.Number("distance", e.Sized(100.0, 0.1)),
                     .scale = e.Number("scale", e.Sized(0.001, 1.0)),
                     .timeScale = e.Number("timescale", 1),
                     .octaves = std::clamp(e.ReadKey("octaves", 6), 1, 16),
                     .sign = e.ReadVec3("sign", {})};
}

ParticleInitOp ReadSequenceAround(Entry e) {
  return SequenceAroundControlpoint{
      .sequence = ReadSequence(e, 1 / std::max(e.Number("count", 32), 1.0), Sequence::AtEnd::Wrap),
      .controlpoint = e.Controlpoint(),
      .axis = e.ReadVec3("axis", {0, 0, 1}),
      .speed = e.VectorRange("speed", {})};
}

ParticleInitOp ReadSequenceBetween(Entry e) {
  const double count = e.Number("count", 32);
  return SequenceBetweenControlpoints{
      .sequence = ReadSequence(e, count > 1 ? 1 / (count - 1) : 0, Sequence::AtEnd::Restart),
      .start = e.Controlpoint("controlpointstart", 0),
      .end = e.Controlpoint("controlpointend", 1),
      .tapersOffset = e.Flag(0),
      .tapersVelocity = e.Flag(1),
      .sizeReduction = e.Flag(2) ? e.Number("sizereductionamount", 0.9) : 0,
      .arc = e.Flag(3) ? e.ReadVec3("arcdirection", {0, 1, 0}) * e.Number("arcamount", 0.3) : Vector3d{}};
}

ParticleInitOp ReadInheritance(Entry e) {
  return
      [what = InheritSelector(e.Text("input", "setcolor"))](Particle& particle, const ParticleSpawnContext& context) {
        if (what && context.parentParticle) Inherit(particle, *context.parentParticle, *what);
      };
}

ParticleInitOp ReadRemap(Entry e) {
  return [config = ParticleRemap::Read(e.json)](Particle& particle, const ParticleSpawnContext& context) {
    ParticleRemap::Apply(config, particle, context, true);
  };
}

ParticleInitOp ReadLifetime(Entry e) { return RandomLifetime{e.Range("", {0, 1}), Exponent(e), e.Lifetime()}; }

ParticleInitOp ReadSize(Entry e) {
  return RandomFactor{&Particle::size, e.Range("", e.Sized<Between<double>>({5, 50}, {0.001, 1})), Exponent(e)};
}

ParticleInitOp ReadAlpha(Entry e) { return RandomFactor{&Particle::alpha, e.Range("", {0.05, 1}), Exponent(e)}; }

ParticleInitOp ReadVelocity(Entry e) {
  const Vector3d most = e.Sized<Vector3d>({32, 32, 0}, {1, 1, 1});
  return RandomVector{&Particle::velocity, e.VectorRange("", {-most, most}), Exponent(e)};
}

ParticleInitOp ReadRotation(Entry e) {
  return RandomVector{&Particle::rotation, e.VectorRange("", {{}, {0, 0, 2 * std::numbers::pi}}), Exponent(e)};
}

ParticleInitOp ReadSpin(Entry e) {
  return RandomVector{&Particle::angularVelocity, e.VectorRange("", {{0, 0, -5}, {0, 0, 5}}), Exponent(e)};
}

ParticleInitOp ReadColour(Entry e) { return RandomColour{ColourRange(e), Exponent(e), e.Tint()}; }

ParticleInitOp ReadColourList(Entry e) {
  const Vector3d noise{e.Number("huenoise", 0), e.Number("saturationnoise", 0), e.Number("valuenoise", 0)};
  return ColourFromList{ColourEntries(e.json), noise, e.Tint()};
}

ParticleInitOp ReadControlpointVelocity(Entry e) {
  return ControlpointVelocity{e.Controlpoint(), e.Range("", {0.1, 0.2})};
}

constexpr std::pair<std::string_view, ParticleInitOp (*)(Entry)> kReaders[] = {
    {"lifetimerandom", ReadLifetime},
    {"sizerandom", ReadSize},
    {"alpharandom", ReadAlpha},
    {"velocityrandom", ReadVelocity},
    {"rotationrandom", ReadRotation},
    {"angularvelocityrandom", ReadSpin},
    {"colorrandom", ReadColour},
    {"hsvcolorrandom", [](Entry e) -> ParticleInitOp { return ReadHsvColour(e); }},
    {"colorlist", ReadColourList},
    {"turbulentvelocityrandom", ReadTurbulentVelocity},
    {"inheritcontrolpointvelocity", ReadControlpointVelocity},
    {"positionoffsetrandom", ReadNoiseOffset},
    {"mapsequencearoundcontrolpoint", ReadSequenceAround},
    {"mapsequencebetweencontrolpoints", ReadSequenceBetween},
    {"inheritinitialvaluefromevent", ReadInheritance},
    {"remapinitialvalue", ReadRemap},
};

}  // namespace

ParticleInitOp WPParticleParser::genParticleInitOp(const json& entry, const ParticleParseContext& context) {
  const std::string name = ParticleEntryName(entry);
  for (const auto& [known, read] : kReaders)
    if (name == known) return read({entry, context});
  LogInertOnce("initializer", name);
  return DoNothing;
}

ParticleInitOp WPParticleParser::genOverrideInitOp(const ParticleParseContext& context) {
  const json none;
  const ParticleEntry e{none, context};
  return ApplyOverride{.record = context.instanceOverride,
                       .size = e.Size(),
                       .speed = e.Speed(),
                       .fileHasColour = context.colorDefinition.present,
                       .applyColor = context.applyColor,
                       .legacyVersion = context.legacyVersion,
                       .tint = e.Tint()};
}

ParticleColorDefinition WPParticleParser::analyzeColorSources(const std::vector<json>& initializers,
                                                              const std::vector<json>& operators) {
  const ParticleParseContext plain;
  std::optional<Vector3d> colour;
  for (const json& entry : operators)
    if (ParticleEntryName(entry) == "colorchange") colour = ParticleEntry{entry, plain}.ReadVec3("startvalue", kWhite);
  for (const json& entry : initializers) {
    const std::string name = ParticleEntryName(entry);
    if (name == "colorrandom") colour = ColourRange({entry, plain}).At(0.5);
    if (name == "colorlist") colour = FirstListedColour(entry);
    if (name != "hsvcolorrandom") continue;
    const RandomHsvColour hsv = ReadHsvColour({entry, plain});
    colour = HsvToRgb({hsv.hue.At(0.5), hsv.saturation.At(0.5), hsv.value.At(0.5)});
  }
  return {particle_maths::Narrow(colour.value_or(kWhite)), colour.has_value()};
}

}  // namespace zadaradud
