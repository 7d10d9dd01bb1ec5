#include "Scene/Particle/ParticleBudget.h"

#include <algorithm>
#include <cinttypes>
#include <utility>

#include "Utils/Log.h"

namespace zadaradud {

bool ParticleBudget::Take(std::uint64_t& used, std::uint64_t count, std::uint64_t most) {
  if (used + count <= most) {
    used += count;
    return true;
  }
  if (!std::exchange(refusalLogged_, true))
    ZLOG_ERROR("particle object needs more than %" PRIu64 " particles or %" PRIu64
               " instances; further births are dropped",
               kMostSlots, kMostInstances);
  return false;
}

void ParticleBudget::GiveBackInstance(std::uint64_t copies, std::uint64_t slots) {
  instances_ -= Weight(copies);
  slots_ -= slots;
}

std::uint64_t ParticleBudget::TakeQuads(std::uint64_t wanted, std::uint64_t bytesEach) {
  const std::uint64_t granted = std::min(wanted, (kMostMeshBytes - meshBytes_) / bytesEach);
  meshBytes_ += granted * bytesEach;
  return granted;
}

void ParticleBudget::SpendOnPrewarming(std::uint64_t particles, std::uint64_t steps) {
  work_ -= std::max(static_cast<std::int64_t>(particles * (steps + 1)), kLeastWork);
}

}  // namespace zadaradud
