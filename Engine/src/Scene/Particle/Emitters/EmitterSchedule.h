// When an emitter emits, and how many. Times are seconds.
#pragma once

#include <cstdint>

#include "Scene/Particle/ParticleMaths.h"
#include "Scene/Particle/Values/AudioGate.h"
#include "Scene/Particle/Values/OverrideFactor.h"

namespace zadaradud {

struct EmitterTiming {
  double rate = 0;                  // particles a second
  std::uint32_t instantaneous = 0;  // at once, at the start and at the start of every period
  bool onePerStep = false;
  OverrideFactor rateScale;  // the layer's "count"
  AudioGate audioResponse;
  double delay = 0;
  double duration = 0;  // 0 for ever
  bool periodic = false;
  particle_maths::Between<double> periodicDuration, periodicDelay;
  std::uint32_t maxToEmitPerPeriod = 0;  // bursts aside; 0 for any number
};

// How far one run of an emitter has come.
struct Schedule {
  enum class Phase { NotStarted, Emitting, Pausing };

  explicit Schedule(const EmitterTiming& timing)
      : delayLeft(timing.delay), durationLeft(timing.duration), burstPending(timing.instantaneous != 0) {}

  double delayLeft;
  double durationLeft;  // -1 once it ran out
  bool burstPending;
  bool finished = false;
  bool starved = false;  // finished only because the amount is 0: it goes on when there is one again
  double carry = 0;      // the part of a particle that is due; below 0 after a burst, which the flow pays for
  Phase phase = Phase::NotStarted;
  double periodLeft = 0, periodDelayLeft = 0;
  double periodCount = 0;
};

// Moves the schedule on by `dt`. The result is a whole number of particles.
double PlanStep(const EmitterTiming& timing, Schedule& schedule, double dt);

}  // namespace zadaradud
