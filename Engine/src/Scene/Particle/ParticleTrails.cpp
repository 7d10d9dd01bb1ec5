#include "Scene/Particle/ParticleTrails.h"

#include <algorithm>

namespace zadaradud {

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
  histories_[slot] = {};
  Push(slot, position);
}

void ParticleTrails::Push(std::size_t slot, const Vector3f& position) {
  History& history = histories_[slot];
  history = {(history.head + ringLength_ - 1) % ringLength_, std::min(history.count + 1, ringLength_)};
  samples_[slot * ringLength_ + history.head] = position;
}

void ParticleTrails::Shift(const Vector3f& offset) {
  for (Vector3f& sample : samples_) sample += offset;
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
