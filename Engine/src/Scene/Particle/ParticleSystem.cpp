#include "Scene/Particle/ParticleSystem.h"

#include <algorithm>
#include <utility>

#include "Scene/Particle/ParticleSubSystem.h"

namespace zadaradud {

struct ParticleSystem::Layer {
  std::unique_ptr<ParticleSubSystem> subSystem;
  std::shared_ptr<wpscene::ParticleInstanceoverride> instanceOverride;
  std::unique_ptr<ParticleInstanceUpdate> pending;  // null until a script writes
  bool active = false;                              // at the last Emitt
};

ParticleSystem::ParticleSystem(Scene& scene) : scene(scene) {}

ParticleSystem::~ParticleSystem() = default;

void ParticleSystem::RegisterLayer(std::string name, std::unique_ptr<ParticleSubSystem> subSystem,
                                   std::shared_ptr<wpscene::ParticleInstanceoverride> instanceOverride) {
  layers_.push_back(std::make_unique<Layer>(Layer{std::move(subSystem), std::move(instanceOverride)}));
  byName_.insert_or_assign(std::move(name), layers_.back().get());
  MarkChanged();
}

void ParticleSystem::RemoveLayer(std::string_view name) {
  const auto found = byName_.find(name);
  if (found == byName_.end()) return;
  std::erase_if(layers_, [&](const auto& layer) { return layer.get() == found->second; });
  byName_.erase(found);
  MarkChanged();
}

ParticleSystem::Layer* ParticleSystem::Find(std::string_view name) const {
  const auto found = byName_.find(name);
  return found == byName_.end() ? nullptr : found->second;
}

ParticleSubSystem* ParticleSystem::ForLayer(std::string_view name) const {
  const Layer* const layer = Find(name);
  return layer ? layer->subSystem.get() : nullptr;
}

std::shared_ptr<wpscene::ParticleInstanceoverride> ParticleSystem::InstanceForLayer(std::string_view name) const {
  const Layer* const layer = Find(name);
  return layer ? layer->instanceOverride : nullptr;
}

ParticleInstanceUpdate* ParticleSystem::PendingInstanceForLayer(std::string_view name, bool create) {
  Layer* const layer = Find(name);
  if (!layer) return nullptr;
  if (create && !layer->pending) layer->pending = std::make_unique<ParticleInstanceUpdate>();
  return layer->pending.get();
}

void ParticleSystem::QueueInstanceUpdate(std::string_view name) {
  ParticleInstanceUpdate* const update = PendingInstanceForLayer(name, false);
  if (!update) return;
  update->queued = true;
  MarkChanged();
}

void ParticleSystem::Emitt() {
  for (const auto& layer : layers_) {
    if (ParticleInstanceUpdate* const update = layer->pending.get(); update && std::exchange(update->queued, false)) {
      update->apply(*update);
      update->setMask = 0;
      layer->subSystem->ApplyInstanceOverride();
    }
    layer->active = layer->subSystem->Emitt();
  }
  emittedSinceChange_ = true;
}

bool ParticleSystem::Active() const {
  if (!emittedSinceChange_) return !layers_.empty();
  return std::ranges::any_of(layers_, [](const auto& layer) { return layer->active && layer->subSystem->Seen(); });
}

void ParticleSystem::RebuildVisibleMeshes() {
  for (const auto& layer : layers_) layer->subSystem->RebuildMesh();
}

}  // namespace zadaradud
