#include "Scene/Particle/ParticleTrails.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Scene/Particle/ParticleMaths.h"

namespace zadaradud {

using namespace particle_maths;

TrailSamplesDue AdvanceTrailClock(const ParticleTrailConfig& config, double dt, double& sinceLast) {
  if (!config.Active() || !(dt > 0)) return {};
  const double period = config.samplePeriod, first = period - sinceLast, apart = period / dt;
  sinceLast += dt;
  const double due = std::floor(sinceLast / period), kept = std::min<double>(due, config.sampleCount);
  sinceLast = std::max(sinceLast - due * period, 0.0);
  return {static_cast<std::uint32_t>(kept), first / dt + (due - kept) * apart, apart};
}

void ParticleTrails::Grow(std::size_t slots, std::uint32_t ringLength) {
  ringLength_ = ringLength;
  if (slots <= histories_.size()) return;
  histories_.resize(slots);
  samples_.resize(slots * ringLength);
}

void ParticleTrails::Clear() {
  histories_.clear();
  samples_.clear();
}

void ParticleTrails::Reset(std::size_t slot, const Vector3f& position) {
  histories_[slot] = {.latest = position};
  Push(slot, position);
}

void ParticleTrails::Follow(std::size_t slot, const Vector3f& position, const TrailSamplesDue& due) {
  const Vector3d from = Wide(std::exchange(histories_[slot].latest, position)), to = Wide(position);
  for (std::uint32_t i = 0; i < due.count; ++i) Push(slot, Narrow(Mix(from, to, due.first + i * due.apart)));
}

void ParticleTrails::Push(std::size_t slot, const Vector3f& position) {
  History& history = histories_[slot];
  history.head = (history.head + ringLength_ - 1) % ringLength_;
  history.count = std::min(history.count + 1, ringLength_);
  samples_[slot * ringLength_ + history.head] = position;
}

void ParticleTrails::Shift(const Vector3f& offset) {
  for (Vector3f& sample : samples_) sample += offset;
  for (History& history : histories_) history.latest += offset;
}

void ParticleTrails::Reorder(std::span<const std::uint32_t> order) {
  if (ringLength_ == 0) return;
  Grow(order.size(), ringLength_);
  static thread_local ParticleTrails before;
  before = *this;
  for (std::size_t slot = 0; slot < order.size(); ++slot) {
    histories_[slot] = before.histories_[order[slot]];
    std::copy_n(&before.samples_[std::size_t(order[slot]) * ringLength_], ringLength_, &samples_[slot * ringLength_]);
  }
}

}  // namespace zadaradud
