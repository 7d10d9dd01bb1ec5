#include "Scene/Particle/ParticleSubSystem.h"

#include <algorithm>
#include <utility>

#include "Scene/Particle/ParticleSystem.h"
#include "Utils/Random.h"

namespace zadaradud {
namespace {

// Tells every emitter of the instance, and notes whether any goes on.
void Command(ParticleInstance& instance, void (ParticleEmittOp::*command)()) {
  for (ParticleEmittOp& emitter : instance.emitters) (emitter.*command)();
  instance.emitting = !std::ranges::all_of(instance.emitters, &ParticleEmittOp::Finished);
}

}  // namespace

ParticleSubSystem::ParticleSubSystem(ParticleSystem& system, Config config, ParticleSubSystem* parent)
    : system_(system),
      parent_(parent),
      config_(std::move(config)),
      space_(config_.owner, config_.worldSpace, !IsStatic(), parent ? &parent->space_ : nullptr),
      controlpoints_(config_.controlpoints, space_, parent ? &parent->controlpoints_ : nullptr) {}

ParticleSubSystem& ParticleSubSystem::AddChild(Config config) {
  return *children_.emplace_back(std::make_unique<ParticleSubSystem>(system_, std::move(config), this));
}

void ParticleSubSystem::Play() {
  ClearPauseTree();
  if (!HasRawActivity()) RestartTree();
  system_.MarkChanged();
}

void ParticleSubSystem::Pause() {
  paused_ = true;
  system_.MarkChanged();
}

void ParticleSubSystem::Stop() {
  StopTree();
  InvalidateMeshes();
  system_.MarkChanged();
}

void ParticleSubSystem::EmitParticles(std::int32_t count) {
  if (!IsStatic() || count < 0) return;
  const ControlpointFrame frame = BeginStep();
  PlaceControlpoints(frame, nullptr, {});
  EnsureStaticInstance();
  for (const auto& instance : instances_) {
    RunEmitters(*instance, SurroundingsOf(*instance, {.time = time_}, frame), !Paused(), std::max(count, 1));
    instance->noLiveParticle = std::ranges::none_of(instance->particles, &Particle::Alive);
  }
  InvalidateMeshes();
  system_.MarkChanged();
}

void ParticleSubSystem::ApplyInstanceOverride() {
  if (!IsStatic()) return;
  EnsureStaticInstance();
  for (const auto& instance : instances_) {
    BindInstance(*instance);
    Command(*instance, &ParticleEmittOp::RereadRate);
    if (instance->emitting) stopped_ = false;
  }
  for (const auto& child : children_) child->ApplyInstanceOverride();
}

bool ParticleSubSystem::HasRawActivity() const {
  const bool notBegun = instances_.empty() && IsStatic() && !stopped_ && !config_.emitters.empty();
  return notBegun ||
         std::ranges::any_of(instances_, [](const auto& i) { return i->HasLiveParticles() || i->Emits(); }) ||
         std::ranges::any_of(children_, &ParticleSubSystem::HasRawActivity);
}

void ParticleSubSystem::ClearPauseTree() {
  paused_ = false;
  for (const auto& child : children_) child->ClearPauseTree();
}

void ParticleSubSystem::RestartTree() {
  for (const auto& instance : instances_) {
    BindInstance(*instance);
    Command(*instance, &ParticleEmittOp::Restart);
  }
  stopped_ = false;
  for (const auto& child : children_) child->RestartTree();
}

void ParticleSubSystem::StopTree() {
  time_ = sinceTrailSample_ = 0;
  stopped_ = true;
  for (const auto& instance : instances_) {
    instance->Refresh();
    instance->noLiveParticle = true;
    if (!IsStatic()) config_.budget->GiveBackInstance(CopiesPerInstance(), instance->slotsHeld);
  }
  if (!IsStatic()) instances_.clear();
  firstReusable_ = 0;
  for (const auto& child : children_) child->StopTree();
}

void ParticleSubSystem::InvalidateMeshes() {
  for (const auto& renderer : renderers_) renderer->Invalidate();
  for (const auto& child : children_) child->InvalidateMeshes();
}

ParticleInstance* ParticleSubSystem::AddInstance() {
  if (!config_.budget->TakeInstance(CopiesPerInstance())) return nullptr;
  ParticleInstance& instance = *instances_.emplace_back(std::make_unique<ParticleInstance>());
  instance.index = static_cast<std::uint32_t>(instances_.size() - 1);
  return &instance;
}

void ParticleSubSystem::EnsureStaticInstance() {
  if (IsStatic() && instances_.empty()) AddInstance();
}

void ParticleSubSystem::BindInstance(ParticleInstance& instance) {
  if (std::exchange(instance.bound, true)) return;
  instance.emitters = config_.emitters;
  instance.initializers = config_.initializers;
  instance.emitting = !instance.emitters.empty();
  if (stopped_) Command(instance, &ParticleEmittOp::Finish);
}

ParticleInstance* ParticleSubSystem::QueryNewInstance() {
  if (stopped_) RestartTree();
  while (firstReusable_ < instances_.size() && !instances_[firstReusable_]->Reusable()) ++firstReusable_;
  const bool reuses = firstReusable_ < instances_.size();
  if (!reuses && instances_.size() >= config_.maxInstanceCount) return nullptr;
  if (Random::get(0, 1) > config_.spawnProbability) return nullptr;

  ParticleInstance* const instance = reuses ? instances_[firstReusable_].get() : AddInstance();
  if (!instance) return nullptr;
  instance->Refresh();
  instance->serial = ++instanceSerials_;
  return instance;
}

}  // namespace zadaradud
