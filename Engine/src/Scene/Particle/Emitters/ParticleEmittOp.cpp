#include "Scene/Particle/Emitters/ParticleEmittOp.h"

#include <algorithm>
#include <utility>

#include "Scene/Particle/ParticleBudget.h"
#include "Scene/Particle/ParticleInstance.h"
#include "Utils/Random.h"

namespace zadaradud {
namespace {

constexpr float kLargestBelowOne = 0x1.fffffep-1f;

bool HasRoom(const ParticleEmission& emission) {
  ParticleInstance& instance = emission.instance;
  if (instance.particles.size() >= emission.maxCount) return false;
  if (instance.particles.size() < instance.slotsHeld) return true;
  if (!emission.budget.TakeSlot()) return false;
  ++instance.slotsHeld;
  return true;
}

void Initialize(Particle& particle, const ParticleEmission& emission) {
  particle.random = std::min(static_cast<float>(Random::get(0, 1)), kLargestBelowOne);
  for (ParticleInitOp& initializer : emission.instance.initializers) initializer(particle, emission.context);
  particle.previousPosition = particle.position;
  particle.initColor = particle.color;
  particle.initAlpha = particle.alpha;
  particle.initSize = particle.size;
}

}  // namespace

ParticleEmittOp::ParticleEmittOp(EmitterConfig config)
    : config_(std::make_shared<const EmitterConfig>(std::move(config))), schedule_(config_->timing) {}

void ParticleEmittOp::Emit(const ParticleEmission& emission) {
  const EmitterConfig& config = *config_;
  if (!config.generator || (emission.burst == 0 && (!emission.enabled || stopped_))) return;
  ParticleSpawnContext& context = emission.context;
  if (config.prepare) config.prepare(context);
  const ParticleControlpoint& point = context.controlpoints[config.controlpoint];
  context.emitRotation = point.frameRotation;
  context.emitPlace = config.aroundControlpoint ? point.position : Vector3d{};
  Place(emission, config.endless ? CountDue(context.timePass, true, 0)
                                 : CountDue(context.timePass, emission.enabled, emission.burst));
  if (config.keepSpawnOrder) OrderSlots(emission.instance);
}

double ParticleEmittOp::CountDue(double dt, bool enabled, std::uint32_t burst) {
  const EmitterTiming& timing = config_->timing;
  if (enabled) {
    const bool flowing = !schedule_.finished && schedule_.delayLeft <= 0;
    const double planned = PlanStep(timing, schedule_, dt);
    if (flowing) schedule_.carry -= burst;
    return planned + burst;
  }
  const bool waits = schedule_.delayLeft > 0 || schedule_.durationLeft > 0;
  if (!waits && timing.rate <= 0 && !(timing.periodic && timing.instantaneous != 0)) schedule_.finished = true;
  return burst;
}

void ParticleEmittOp::Place(const ParticleEmission& emission, double count) const {
  std::vector<Particle>& particles = emission.instance.particles;
  for (std::size_t slot = 0; count >= 1; --count, ++slot) {
    while (slot < particles.size() && particles[slot].Alive()) ++slot;
    if (slot == particles.size() && !HasRoom(emission)) return;
    std::optional<Particle> particle = config_->generator(emission.context);
    if (!particle) return;
    Initialize(*particle, emission);
    if (slot == particles.size()) particles.emplace_back();
    particles[slot] = *particle;
    emission.instance.noLiveParticle = false;
  }
}

void ParticleEmittOp::Finish() {
  if (config_->endless) {
    stopped_ = true;
  } else {
    schedule_.finished = true;
    schedule_.starved = false;
  }
}

void ParticleEmittOp::Restart() { (config_->endless ? stopped_ : schedule_.finished) = false; }

void ParticleEmittOp::RereadRate() {
  const EmitterTiming& timing = config_->timing;
  if (!config_->endless && timing.rate * std::max(timing.rateScale(), 0.0) > 0) schedule_.finished = false;
}

}  // namespace zadaradud
