#include "Runtime/Layers/ParticleLayers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Particle/ParticleSubSystem.h"
#include "Scene/Particle/ParticleSystem.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

using Override = wpscene::ParticleInstanceoverride;
using Triple = std::array<float, 3>;

// The slots of a ParticleInstanceUpdate: these numbers, the colour, eight points and their angles.
constexpr std::pair<std::string_view, float Override::*> kScalars[] = {
    {"alpha", &Override::alpha},          {"size", &Override::size},         {"count", &Override::count},
    {"speed", &Override::speed},          {"lifetime", &Override::lifetime}, {"rate", &Override::rate},
    {"brightness", &Override::brightness}};
constexpr std::size_t kColour = 7, kFirstPoint = 8, kFirstAngle = 16, kSlots = 24;

constexpr float kNotSet = std::numeric_limits<float>::max();  // as the x of a point or its angles

std::optional<std::size_t> FieldIndex(std::string_view field) {
  for (std::size_t slot = 0; slot < kColour; ++slot)
    if (field == kScalars[slot].first) return slot;
  if (field == "colorn") return kColour;
  if (field.empty() || field.back() < '0' || field.back() > '7') return std::nullopt;
  const std::string_view stem = field.substr(0, field.size() - 1);
  if (stem == "controlpoint") return kFirstPoint + (field.back() - '0');
  if (stem == "controlpointangle") return kFirstAngle + (field.back() - '0');
  return std::nullopt;
}

std::size_t FloatsOf(std::size_t slot) { return slot < kColour ? 1 : 3; }

std::pair<Triple&, bool&> PointOf(Override& record, std::size_t slot) {
  const std::size_t i = slot % kControlpointCount;
  if (slot < kFirstAngle) return {record.controlpoint[i], record.controlpointSet[i]};
  return {record.controlpointangle[i], record.controlpointangleSet[i]};
}

Triple Read(Override& record, std::size_t slot) {
  if (slot < kColour) return {record.*kScalars[slot].second};
  if (slot == kColour) {
    if (record.hasColor) return {record.color[0] / 255, record.color[1] / 255, record.color[2] / 255};
    return record.hasColorn ? record.colorn : Triple{-1, -1, -1};
  }
  const auto [value, given] = PointOf(record, slot);
  return {given ? value[0] : kNotSet, value[1], value[2]};
}

void Write(Override& record, std::size_t slot, const Triple& value) {
  record.enabled = true;
  if (slot < kColour) {
    record.*kScalars[slot].second = value[0];
  } else if (slot == kColour) {
    record.colorn = value;
    record.hasColor = false;
    record.hasColorn = true;
  } else {
    PointOf(record, slot) = std::pair(value, value[0] != kNotSet);
  }
}

void Apply(const ParticleInstanceUpdate& update, Override& record) {
  for (std::size_t slot = 0; slot < kSlots; ++slot)
    if (update.setMask >> slot & 1) Write(record, slot, update.values[slot]);
  record.rate = std::max(0.01f, record.rate);
}

}  // namespace

ParticleSystem* ParticleLayers::System() const { return context_.scene ? context_.scene->particles.get() : nullptr; }

ParticleSubSystem* ParticleLayers::Find(std::string_view layer) const {
  return System() ? System()->ForLayer(context_.nodes->ResolveLayerName(layer)) : nullptr;
}

bool ParticleLayers::HasParticleLayer(std::string_view layer) const { return Find(layer) != nullptr; }

bool ParticleLayers::ParticlePlayback(std::string_view layer, std::string_view verb, std::int32_t count) {
  ParticleSubSystem* const particles = Find(layer);
  if (!particles) return false;
  if (verb == "play")
    particles->Play();
  else if (verb == "pause")
    particles->Pause();
  else if (verb == "stop")
    particles->Stop();
  else if (verb == "emit")
    particles->EmitParticles(count);
  else
    return verb == "isPlaying" && particles->IsPlaying();
  return true;
}

std::optional<std::vector<double>> ParticleLayers::ParticleInstanceValue(std::string_view layer,
                                                                         std::string_view field) const {
  const std::string name = context_.nodes->ResolveLayerName(layer);
  const std::shared_ptr<Override> record = System() ? System()->InstanceForLayer(name) : nullptr;
  const std::optional<std::size_t> slot = FieldIndex(field);
  if (!record || !slot) return std::nullopt;
  const ParticleInstanceUpdate* const pending = System()->PendingInstanceForLayer(name, false);
  const Triple value = pending && pending->setMask >> *slot & 1 ? pending->values[*slot] : Read(*record, *slot);
  return std::vector<double>(value.begin(), value.begin() + FloatsOf(*slot));
}

bool ParticleLayers::SetParticleInstanceValue(std::string_view layer, std::string_view field,
                                              std::span<const double> values) {
  const std::string name = context_.nodes->ResolveLayerName(layer);
  const std::shared_ptr<Override> record = System() ? System()->InstanceForLayer(name) : nullptr;
  const std::optional<std::size_t> slot = FieldIndex(field);
  if (!record || !slot || values.size() != FloatsOf(*slot)) return false;
  if (!std::ranges::all_of(values, [](double value) { return std::isfinite(static_cast<float>(value)); })) return false;

  ParticleInstanceUpdate& pending = *System()->PendingInstanceForLayer(name, true);
  if (!pending.apply) pending.apply = [record](ParticleInstanceUpdate& update) { Apply(update, *record); };
  std::ranges::copy(values, pending.values[*slot].begin());
  pending.setMask |= 1u << *slot;
  System()->QueueInstanceUpdate(name);
  return true;
}

void ParticleLayers::ForgetLayer(std::string_view layer) {
  if (System()) System()->RemoveLayer(layer);
}

}  // namespace zadaradud
