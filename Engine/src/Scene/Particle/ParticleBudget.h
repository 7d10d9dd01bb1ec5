#pragma once

#include <cstdint>

namespace zadaradud {

// What one particle object may use, with all its children and renderers: a small file can ask for any amount of memory
// and time. Shared by the object's sub-systems.
class ParticleBudget {
 public:
  static constexpr std::uint64_t kMostSlots = 1'000'000;
  static constexpr std::uint64_t kMostInstances = 20'000;
  static constexpr std::uint64_t kMostMeshBytes = 1 << 30;
  // A step of prewarming costs particles x (steps + 1): its emitters, initializers, operators and children.
  static constexpr std::int64_t kWorkAtLoad = 50'000'000, kWorkInFrame = 10'000'000, kLeastWork = 100;

  // False when there is no more; the first refusal is logged.
  bool TakeSlot() { return Take(slots_, 1, kMostSlots); }
  // An instance copies emitters and initializers; with dozens of them it counts as several.
  bool TakeInstance(std::uint64_t copies) { return Take(instances_, Weight(copies), kMostInstances); }
  void GiveBackInstance(std::uint64_t copies, std::uint64_t slots);

  // How many of the wanted quads a mesh may add.
  std::uint64_t TakeQuads(std::uint64_t wanted, std::uint64_t bytesEach);

  void BeginFrame() { work_ = kWorkInFrame; }
  bool MayPrewarm() const { return work_ > 0; }
  void SpendOnPrewarming(std::uint64_t particles, std::uint64_t steps);

 private:
  static std::uint64_t Weight(std::uint64_t copies) { return 1 + copies / 32; }
  bool Take(std::uint64_t& used, std::uint64_t count, std::uint64_t most);

  std::uint64_t slots_ = 0, instances_ = 0, meshBytes_ = 0;
  std::int64_t work_ = kWorkAtLoad;
  bool refusalLogged_ = false;
};

}  // namespace zadaradud
