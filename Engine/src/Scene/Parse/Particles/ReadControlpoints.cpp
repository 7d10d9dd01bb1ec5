#include "Scene/Parse/Particles/ReadControlpoints.h"

#include <algorithm>

#include "Scene/Parse/Particles/ParticleEntry.h"
#include "Scene/Parse/wpscene/Particle.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Particle/Space/ControlpointSet.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using ParticleRemap::Quantity;

constexpr std::string_view kUseOnePoint[] = {"inheritcontrolpointvelocity",
                                             "mapsequencearoundcontrolpoint",
                                             "controlpointattract",
                                             "maintaindistancetocontrolpoint",
                                             "reducemovementnearcontrolpoint",
                                             "vortex",
                                             "collisionplane",
                                             "collisionsphere",
                                             "collisionquad"};

bool IsRemap(const std::string& name) { return name == "remapvalue" || name == "remapinitialvalue"; }

std::size_t CountUpTo(const json& entry, const char* key, double fallback) {
  const json& value = wpscene::Member(entry, key);
  const double index = value.is_number() ? value.get<double>() : fallback;
  return index >= 0 && index <= 7 ? static_cast<std::size_t>(index) + 1 : kControlpointCount;
}

std::size_t CountOfRemap(const ParticleRemap::Config& remap) {
  const auto uses = [&](Quantity quantity) { return remap.input == quantity || remap.output == quantity; };
  const std::size_t first = std::max(remap.inputControlpoint0, remap.outputControlpoint0) + 1;
  if (uses(Quantity::PositionBetweenTwoControlpoints))
    return std::max({first, remap.inputControlpoint1 + 1, remap.outputControlpoint1 + 1});
  const bool one = uses(Quantity::DistanceToControlpoint) || uses(Quantity::Controlpoint) ||
                   uses(Quantity::DeltaToControlpoint) || uses(Quantity::DirectionToControlpoint);
  return one ? first : 0;
}

std::size_t CountOf(const json& entry) {
  const std::string name = ParticleEntryName(entry);
  if (std::ranges::count(kUseOnePoint, name) != 0) return CountUpTo(entry, "controlpoint", 0);
  if (name == "mapsequencebetweencontrolpoints" || name == "maintaindistancebetweencontrolpoints")
    return std::max(CountUpTo(entry, "controlpointstart", 0), CountUpTo(entry, "controlpointend", 1));
  return IsRemap(name) ? CountOfRemap(ParticleRemap::Read(entry)) : 0;
}

ParticleControlpoint PointOf(const wpscene::ParticleControlpoint& record) {
  const auto flag = [&](int bit) { return (record.flags >> bit & 1) != 0; };
  ParticleControlpoint point{flag(0), flag(1), flag(2), flag(3), flag(16), record.parentcontrolpoint};
  point.offset = point.position = point.previousPosition = particle_maths::Wide(record.offset);
  if (record.hasAngles) TurnControlpoint(point, record.angles);
  return point;
}

}  // namespace

ParticleControlpoints ReadControlpoints(const wpscene::Particle& file) {
  ParticleControlpoints points;
  for (std::size_t i = 0; i < std::min(points.size(), file.controlpoint.size()); ++i)
    points[i] = PointOf(file.controlpoint[i]);
  for (const std::vector<json>* list : {&file.initializer, &file.operator_})
    for (const json& entry : *list) {
      const std::string name = ParticleEntryName(entry);
      if (!IsRemap(name)) continue;
      const ParticleRemap::Config remap = ParticleRemap::Read(entry);
      if (remap.output != Quantity::Controlpoint) continue;
      points[remap.outputControlpoint0].locked = true;
      points[remap.outputControlpoint0].inheritFlag |= list == &file.operator_ && name == "remapvalue";
    }
  return points;
}

std::size_t ParticleControlpointCount(const wpscene::Particle& file) {
  std::size_t count = 0;
  for (const wpscene::Emitter& emitter : file.emitter)
    if (emitter.name == "boxrandom" || emitter.name == "sphererandom")
      count = std::max(count, ControlpointIndex(emitter.controlpoint) + 1);
  for (const std::vector<json>* list : {&file.initializer, &file.operator_})
    for (const json& entry : *list) count = std::max(count, CountOf(entry));
  return count;
}

}  // namespace zadaradud
