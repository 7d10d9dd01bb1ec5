// Not built yet: what others call already does nothing.
#include "Runtime/Layers/ParticleLayers.h"

namespace zadaradud {

void ParticleLayers::ForgetLayer(std::string_view) {}

// Not built yet: for the natives of scripts.
bool ParticleLayers::HasParticleLayer(std::string_view) const { return {}; }
std::optional<std::vector<double>> ParticleLayers::ParticleInstanceValue(std::string_view, std::string_view) const {
  return {};
}
bool ParticleLayers::ParticlePlayback(std::string_view, std::string_view, std::int32_t) { return {}; }
bool ParticleLayers::SetParticleInstanceValue(std::string_view, std::string_view, std::span<const double>) {
  return {};
}

}  // namespace zadaradud
