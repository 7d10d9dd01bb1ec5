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

// The samples that are due within one step, as shares of it. A step has room for none or for many.
struct TrailSamplesDue {
  std::uint32_t count = 0;
  double first = 0, apart = 0;
};

// Keeps samples a period apart, whatever the frames do. `sinceLast` is moved on by the step, and begins at 0.
TrailSamplesDue AdvanceTrailClock(const ParticleTrailConfig& config, double dt, double& sinceLast);

// Where the particles of one instance have been: a ring of samples for each slot, all in one list.
class ParticleTrails {
 public:
  void Grow(std::size_t slots, std::uint32_t ringLength);
  void Clear();

  void Reset(std::size_t slot, const Vector3f& position);  // to this one sample
  // After every step. Samples that are due lie between the place of the step before and this one.
  void Follow(std::size_t slot, const Vector3f& position, const TrailSamplesDue& due);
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
    Vector3f latest;  // after the last step
  };

  void Push(std::size_t slot, const Vector3f& position);

  std::uint32_t ringLength_ = 0;
  std::vector<History> histories_;
  std::vector<Vector3f> samples_;
};

}  // namespace zadaradud
