#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

struct ParticleTrailConfig {
  std::uint32_t sampleCount = 0;
  double samplePeriod = 0;  // seconds

  bool Active() const { return sampleCount != 0 && samplePeriod > 0; }
};

// Where the particles of one instance have been: a ring of samples for each slot, all in one list.
class ParticleTrails {
 public:
  void Grow(std::size_t slots, std::uint32_t ringLength);
  void Clear();

  void Reset(std::size_t slot, const Vector3f& position);  // to this one sample
  void Push(std::size_t slot, const Vector3f& position);
  void Shift(const Vector3f& offset);
  // Slot i gets what slot order[i] had.
  void Reorder(std::span<const std::uint32_t> order);

  std::size_t Slots() const { return histories_.size(); }
  std::uint32_t RingLength() const { return ringLength_; }
  std::uint32_t Count(std::size_t slot) const { return histories_[slot].count; }
  // 0 is the newest.
  const Vector3f& Sample(std::size_t slot, std::uint32_t age) const {
    return samples_[slot * ringLength_ + (histories_[slot].head + age) % ringLength_];
  }

 private:
  struct History {
    std::uint32_t head = 0, count = 0;
  };

  std::uint32_t ringLength_ = 0;
  std::vector<History> histories_;
  std::vector<Vector3f> samples_;
};

}  // namespace zadaradud
