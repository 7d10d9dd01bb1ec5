// How a sub-system moves on: in a frame, and ahead of time.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>

#include "Scene/Particle/ParticleSubSystem.h"
#include "Scene/Particle/ParticleSystem.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

using namespace particle_maths;

constexpr int kMostPrewarmSteps = 6000;

double TimeOfDay() {
  const std::chrono::duration<double> now = std::chrono::system_clock::now().time_since_epoch();
  const auto second = static_cast<std::time_t>(now.count());
  std::tm local{};
  if (!localtime_r(&second, &local)) return 0;
  const double seconds = local.tm_hour * 3600 + local.tm_min * 60 + local.tm_sec + (now.count() - double(second));
  return std::fmod(seconds, 86400) / 86400;
}

}  // namespace

double ParticleForceStepScale(std::uint32_t frameRate) {
  return frameRate == 0 || frameRate >= 40 ? 1 : std::pow(frameRate * 0.025, 0.7);
}

bool ParticleRunsHalfSteps(std::uint32_t frameRate) { return frameRate >= 1 && frameRate <= 20; }

bool ParticleSubSystem::Emitt(bool forcePause) {
  if (!parent_) config_.budget->BeginFrame();
  const double dt = config_.rate.AsRate() * system_.scene.frameTime;
  const bool paused = forcePause || paused_;
  Advance(dt > 0 && std::isfinite(dt) ? dt : 0, paused, false);
  for (const auto& renderer : renderers_) renderer->Invalidate();
  GenerateMeshes();

  bool active =
      std::ranges::any_of(instances_, [&](const auto& i) { return i->HasLiveParticles() || (!paused && i->Emits()); });
  for (const auto& child : children_) active |= child->Emitt(paused);
  return active;
}

void ParticleSubSystem::RebuildMesh() {
  GenerateMeshes();
  for (const auto& child : children_) child->RebuildMesh();
}

// One that draws nothing itself may move others.
bool ParticleSubSystem::Seen() const {
  return renderers_.empty() ||
         std::ranges::any_of(renderers_, [](const auto& renderer) { return !renderer->Hidden(); }) ||
         std::ranges::any_of(children_, [](const auto& child) { return child->Seen(); });
}

void ParticleSubSystem::GenerateMeshes() {
  for (const auto& renderer : renderers_) renderer->Generate(instances_, TrailPeriodFraction());
}

void ParticleSubSystem::Advance(double dt, bool paused, bool prewarming) {
  const ControlpointFrame frame = BeginStep();
  time_ += dt;
  ++stepCount_;
  const Step step{dt, time_, paused,
                  prewarming ? TrailSamplesDue() : AdvanceTrailClock(config_.trail, dt, sinceTrailSample_), prewarming};
  if (!controlpoints_.PerInstance()) PlaceControlpoints(frame, nullptr, {});
  EnsureStaticInstance();
  if (prewarming && instances_.empty()) config_.budget->SpendOnPrewarming(0, 0);
  for (const auto& instance : instances_) AdvanceInstance(*instance, step, frame);
  controlpoints_.SaveControlpointFrame(instances_.empty() ? nullptr : instances_.back().get());
}

float ParticleSubSystem::TrailPeriodFraction() const {
  return config_.trail.Active() ? static_cast<float>(Clamp01(sinceTrailSample_ / config_.trail.samplePeriod)) : 0;
}

ControlpointFrame ParticleSubSystem::BeginStep() {
  ControlpointFrame frame = space_.PrepareControlpointFrame(system_.scene);
  if (frame.valid && space_.DrawnApart()) KeepWorldPositions(frame);
  controlpoints_.LoadPrevious(frame);
  return frame;
}

void ParticleSubSystem::KeepWorldPositions(const ControlpointFrame& frame) {
  const Vector3d position = TranslationOf(frame.simulation);
  for (const auto& renderer : renderers_)
    renderer->PlaceAt(frame.worldSpace ? linalg::Translation(position) : frame.simulation);
  if (!frame.worldSpace || !linalg::AllFinite(position)) return;

  const Vector3d move = position - std::exchange(lastOwnerPosition_, position).value_or(position);
  if (move == Vector3d{}) return;
  controlpoints_.KeepWorldPositions(move);
  for (const auto& instance : instances_) {
    instance->trails.Shift(Narrow(-move));
    for (Particle& particle : instance->particles) {
      Add(particle.position, -move);
      Add(particle.previousPosition, -move);
    }
  }
}

void ParticleSubSystem::PlaceControlpoints(const ControlpointFrame& frame, ParticleInstance* instance,
                                           const Vector3d& shift) {
  const ParticleInstance* feeder = instance ? instance->boundParent : nullptr;
  if (!feeder && parent_ && !parent_->instances_.empty()) feeder = parent_->instances_.front().get();
  controlpoints_.ApplyControlpointFrame(system_.scene, frame, instance, feeder, shift);
}

// The order is part of how particle files look.
void ParticleSubSystem::AdvanceInstance(ParticleInstance& instance, const Step& step, const ControlpointFrame& frame) {
  const Vector3d originBefore = Wide(instance.origin);
  FollowParent(instance, frame);
  if (controlpoints_.PerInstance()) PlaceControlpoints(frame, &instance, originBefore);
  const ParticleSurroundings around = SurroundingsOf(instance, step, frame);

  if (!instance.death) RunEmitters(instance, around, !step.paused, 0);
  if (config_.spawnType == SpawnType::EventDeath) {
    instance.death |= !instance.emitting;
    instance.boundParticle = -1;
  }
  if (step.prewarming)
    config_.budget->SpendOnPrewarming(instance.particles.size(),
                                      CopiesPerInstance() + config_.operators.size() + children_.size());

  if (!instance.noLiveParticle || config_.writesControlpoints) {
    Age(instance, step);
    RunOperators(instance, around, frame);
    for (std::size_t slot = 0; slot < instance.trails.Slots(); ++slot)
      if (instance.particles[slot].Alive())
        instance.trails.Follow(slot, TrailPosition(instance, slot), step.trailSamples);
  }
  controlpoints_.AfterInstanceStep(frame, instance);
  if (instance.Reusable()) firstReusable_ = std::min<std::size_t>(firstReusable_, instance.index);
}

void ParticleSubSystem::FollowParent(ParticleInstance& instance, const ControlpointFrame& frame) const {
  if (!instance.boundParent) return;
  const ParticleInstance& parent = *instance.boundParent;
  const Particle* const particle = instance.BoundParticle();
  if (particle) {
    const Vector3d place = Wide(particle->position) + (parent_->space_.WorldSpace() ? Vector3d{} : Wide(parent.origin));
    instance.origin = Narrow(frame.parentRotation ? *frame.parentRotation * place : place);
  }
  // What starts at a death may be a burst, which is over before its first particle moves.
  const bool parentEnded = parent.death && parent_->config_.spawnType != SpawnType::EventDeath;
  if (config_.spawnType == SpawnType::EventDeath || (particle && particle->Alive() && !parentEnded)) return;
  instance.death = true;
  if (config_.spawnType == SpawnType::EventFollow) instance.boundParticle = -1;
}

ParticleSurroundings ParticleSubSystem::SurroundingsOf(const ParticleInstance& instance, const Step& step,
                                                       const ControlpointFrame& frame) {
  return {.controlpoints = controlpoints_.points,
          .time = step.time,
          .timePass = step.dt,
          .sceneTime = system_.scene.runTime,
          .timeOfDay = config_.needsTimeOfDay ? TimeOfDay() : 0,
          .worldSpace = config_.worldSpace,
          .ownerPosition = frame.ownerPosition,
          .drawnAside = frame.drawnAside,
          .ownerTransform = frame.OwnerTransform(Wide(instance.origin)),
          .parentParticle = instance.BoundParticle()};
}

void ParticleSubSystem::RunEmitters(ParticleInstance& instance, const ParticleSurroundings& around, bool enabled,
                                    std::uint32_t burst) {
  BindInstance(instance);
  ParticleSpawnContext context{around, system_.scene.frameTime};
  instance.emitting = false;
  for (ParticleEmittOp& emitter : instance.emitters) {
    emitter.Emit({instance, context, *config_.budget, config_.maxCount, enabled, burst});
    instance.emitting |= !emitter.Finished();
  }
}

void ParticleSubSystem::Age(ParticleInstance& instance, const Step& step) {
  const bool trails = config_.trail.Active();
  if (trails) instance.trails.Grow(instance.particles.size(), config_.trail.sampleCount);
  bool anyAlive = false;
  const std::span<Particle> particles = instance.particles;
  for (std::size_t slot = 0; slot < particles.size(); ++slot) {
    Particle& particle = particles[slot];
    if (particle.justSpawned) {
      if (trails) instance.trails.Reset(slot, TrailPosition(instance, slot));
      StartChildren(instance, slot, false, step.paused);
      particle.justSpawned = false;
    }
    particle.ResetLooks();
    if (!particle.Alive()) continue;
    particle.lifetime -= step.dt;
    if (particle.Alive()) {
      anyAlive = true;
    } else {
      ++instance.deathCount;
      StartChildren(instance, slot, true, step.paused);
    }
  }
  instance.noLiveParticle = !anyAlive;
  instance.sinceFirstBirth = anyAlive ? instance.sinceFirstBirth + step.dt : 0;
  instance.sinceEmission = instance.Emits() ? 0 : instance.sinceEmission + step.dt;
}

void ParticleSubSystem::RunOperators(ParticleInstance& instance, const ParticleSurroundings& around,
                                     const ControlpointFrame& frame) {
  const Scene& scene = system_.scene;
  const bool halves = ParticleRunsHalfSteps(scene.requiredFps);
  ParticleInfo info{around, instance.particles};
  if (halves) info.timePass /= 2;
  info.forceTimePass = info.timePass * ParticleForceStepScale(scene.requiredFps);
  if (!frame.worldSpace) info.worldRotation = linalg::Linear(frame.simulation);
  if (info.parentParticle && !info.parentParticle->Alive()) info.parentParticle = nullptr;
  info.storePrevious = config_.storePrevious;
  info.step = stepCount_;
  info.sceneSize = {double(scene.canvasSize[0]), double(scene.canvasSize[1])};

  for (const ParticleOperatorOp& op : config_.operators) op(info);
  if (!halves) return;
  for (Particle& particle : instance.particles) particle.ResetLooks();
  for (const ParticleOperatorOp& op : config_.operators) op(info);
}

void ParticleSubSystem::StartChildren(ParticleInstance& instance, std::size_t slot, bool atDeath, bool paused) {
  for (const auto& child : children_) {
    if (child->IsStatic() || (child->config_.spawnType == SpawnType::EventDeath) != atDeath) continue;
    ParticleInstance* const started = child->QueryNewInstance();
    if (!started) continue;
    started->boundParent = &instance;
    started->boundParticle = static_cast<std::int64_t>(slot);
    if (config_.keepSpawnOrder && !atDeath) instance.followers.push_back({started, started->serial});
    child->BindInstance(*started);
    child->PrewarmInstance(*started, paused || child->paused_);
  }
}

Vector3f ParticleSubSystem::TrailPosition(const ParticleInstance& instance, std::size_t slot) const {
  return instance.particles[slot].position + (config_.worldSpace ? Vector3f{} : instance.origin);
}

void ParticleSubSystem::RestartTrails(ParticleInstance& instance) {
  if (!config_.trail.Active()) return;
  instance.trails.Grow(instance.particles.size(), config_.trail.sampleCount);
  for (std::size_t slot = 0; slot < instance.particles.size(); ++slot)
    instance.trails.Reset(slot, TrailPosition(instance, slot));
}

template <class Work>
void ParticleSubSystem::WithEventChildren(Work work) {
  work(*this);
  for (const auto& child : children_)
    if (!child->IsStatic()) child->WithEventChildren(work);
}

double ParticleSubSystem::PrewarmStep() const { return config_.maxCount < 500 ? 0.05 : 0.2; }

void ParticleSubSystem::Prewarm() {
  if (!IsStatic() || !(config_.startTime > 0) || std::isinf(config_.startTime)) return;
  const double dt = PrewarmStep(), wanted = std::ceil(config_.startTime / dt);
  int steps = 0;
  for (; steps < std::min<double>(wanted, kMostPrewarmSteps) && config_.budget->MayPrewarm(); ++steps)
    WithEventChildren([&](ParticleSubSystem& system) { system.Advance(dt, false, true); });
  WithEventChildren([&](ParticleSubSystem& system) {
    for (const auto& instance : system.instances_) system.RestartTrails(*instance);
    system.time_ += (wanted - steps) * dt;
    system.lastOwnerPosition_.reset();
  });
  InvalidateMeshes();
}

void ParticleSubSystem::PrewarmInstance(ParticleInstance& instance, bool paused) {
  if (!(config_.startTime > 0) || !config_.budget->MayPrewarm()) return;
  ControlpointFrame frame = space_.PrepareControlpointFrame(system_.scene);
  const double dt = PrewarmStep();
  double elapsed = 0;
  for (int steps = 0; elapsed < config_.startTime && steps < kMostPrewarmSteps && config_.budget->MayPrewarm();
       ++steps) {
    elapsed += dt;
    controlpoints_.LoadPrevious(frame);
    AdvanceInstance(instance, {.dt = dt, .time = time_ + elapsed, .paused = paused, .prewarming = true}, frame);
    controlpoints_.SaveControlpointFrame(&instance);
  }
  RestartTrails(instance);
}

}  // namespace zadaradud
