#include "Scene/Particle/Emitters/EmitterSchedule.h"

#include <algorithm>
#include <cmath>

#include "Utils/Random.h"

namespace zadaradud {
namespace {

// The slack lets exact multiples count in spite of rounding.
double WholeDue(double due) { return std::clamp(std::floor(due + 1e-9), 0.0, 4e9); }
double WholeBurst(double size) { return std::ceil(size - 1e-7); }
double FiniteOrNone(double due) { return std::isfinite(due) ? due : 0; }

// False during the pause between two periods.
bool AdvancePeriod(const EmitterTiming& timing, Schedule& schedule, double dt) {
  using enum Schedule::Phase;
  if (schedule.phase == Emitting && schedule.periodLeft > 0) {
    schedule.periodLeft -= dt;
    return true;
  }
  if (schedule.phase == Emitting && schedule.periodLeft < 0) {
    schedule.phase = Pausing;
    schedule.periodDelayLeft = Random::get(timing.periodicDelay.min, timing.periodicDelay.max);
  }
  if (schedule.phase == Pausing && (schedule.periodDelayLeft -= dt) > 0) return false;

  schedule.phase = Emitting;
  schedule.periodLeft = Random::get(timing.periodicDuration.min, timing.periodicDuration.max);
  schedule.periodCount = 0;
  schedule.burstPending = timing.instantaneous != 0;
  return true;
}

// A burst waits for the music and costs the flow nothing.
double CountWithAudio(const EmitterTiming& timing, Schedule& schedule, double dt, double scale, bool flows) {
  const double level = timing.audioResponse.Level();
  if (!(level > 0 && scale > 0)) {
    schedule.carry = std::min(schedule.carry, 0.0);
    return 0;
  }
  double count = 0;
  if (schedule.burstPending) {
    schedule.burstPending = false;
    count = WholeBurst(timing.instantaneous * level * scale);
  } else {
    const double due = FiniteOrNone(level * timing.rate * scale * dt + schedule.carry);
    count = flows ? WholeDue(due) : 0;
    schedule.carry = due - count;
  }
  return timing.onePerStep ? std::min(count, 1.0) : count;
}

double Count(const EmitterTiming& timing, Schedule& schedule, double dt, double scale, bool flows) {
  const double due = FiniteOrNone(scale * timing.rate * dt + schedule.carry), whole = flows ? WholeDue(due) : 0;
  double count = timing.onePerStep ? std::min(whole, 1.0) : whole;
  if (timing.periodic && timing.maxToEmitPerPeriod > 0)
    count = std::min(count, std::max(timing.maxToEmitPerPeriod - schedule.periodCount, 0.0));
  double burst = 0;
  if (schedule.burstPending && scale > 0) {
    schedule.burstPending = false;
    burst = WholeBurst(timing.instantaneous * scale);
  }
  schedule.carry = due - (whole + burst);
  schedule.periodCount += count;
  return count + burst;
}

}  // namespace

double PlanStep(const EmitterTiming& timing, Schedule& schedule, double dt) {
  const double scale = std::max(timing.rateScale(), 0.0);
  if (schedule.starved && scale > 0) schedule.starved = schedule.finished = false;
  if (schedule.finished) return 0;
  if (schedule.delayLeft > 0) {
    schedule.delayLeft -= dt;
    return 0;
  }

  const bool limited = timing.duration > 0, alreadyExpired = limited && schedule.durationLeft < 0;
  const bool expires = limited && !alreadyExpired && (schedule.durationLeft -= dt) <= 0;
  double count = 0;
  if (!timing.periodic || AdvancePeriod(timing, schedule, dt))
    count = (timing.audioResponse.Listens() ? CountWithAudio : Count)(timing, schedule, dt, scale, !alreadyExpired);

  if (expires) {
    schedule.durationLeft = -1;
    schedule.finished = true;
  }
  const bool burstsToCome = schedule.burstPending || (timing.periodic && timing.instantaneous != 0);
  if (scale * timing.rate == 0 && (!limited || alreadyExpired) && !burstsToCome) {
    schedule.finished = true;
    schedule.starved = timing.rate > 0 && !limited;
  }
  return count;
}

}  // namespace zadaradud
