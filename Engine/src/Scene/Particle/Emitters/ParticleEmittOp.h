#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "Scene/Particle/Emitters/EmitterSchedule.h"
#include "Scene/Particle/ParticleInfo.h"

namespace zadaradud {

class ParticleBudget;
struct ParticleInstance;

struct EmitterConfig {
  EmitterTiming timing;
  std::size_t controlpoint = 0;
  bool keepSpawnOrder = false;     // a rope runs through the particles
  bool aroundControlpoint = true;  // particles are born there
  // It reports its end only when it was stopped, and a script's burst only makes it take a step.
  bool endless = false;
  std::function<void(const ParticleSpawnContext&)> prepare;  // before every step; may be empty
  // A particle at its place of birth. None ends the step's emission; an empty generator never has one.
  std::function<std::optional<Particle>(const ParticleSpawnContext&)> generator;
};

// One step of an instance's emitters.
struct ParticleEmission {
  ParticleInstance& instance;
  ParticleSpawnContext& context;
  ParticleBudget& budget;
  std::size_t maxCount = 0;  // of the instance's slots
  bool enabled = true;       // false while paused
  std::uint32_t burst = 0;   // so many more, at a script's wish
};

// An emitter. Copies share what it is and keep a schedule each; copying allocates nothing.
class ParticleEmittOp {
 public:
  explicit ParticleEmittOp(EmitterConfig config);

  // Puts the particles that are due into dead slots, then into new ones, and has the instance's initializers run on
  // them. Those that find no room are lost.
  void Emit(const ParticleEmission& emission);

  bool Finished() const { return config_->endless ? stopped_ : schedule_.finished; }
  void Finish();
  // These two leave the schedule where it is: a duration that ran out stays so.
  void Restart();
  void RereadRate();  // goes on if there is a rate now

 private:
  double CountDue(double dt, bool enabled, std::uint32_t burst);
  void Place(const ParticleEmission& emission, double count) const;

  std::shared_ptr<const EmitterConfig> config_;
  Schedule schedule_;
  bool stopped_ = false;
};

}  // namespace zadaradud
