// The scene's particles, as scripts play and change them.
//
// Not built yet, only declared.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace zadaradud {

class SceneRuntimeContext;

class ParticleLayers {
 public:
  explicit ParticleLayers(SceneRuntimeContext& context) : context_(context) {}

  bool HasParticleLayer(std::string_view layer) const;
  // "play", "pause", "stop", "emit" with a count, or "isPlaying".
  bool ParticlePlayback(std::string_view layer, std::string_view verb, std::int32_t count);
  std::optional<std::vector<double>> ParticleInstanceValue(std::string_view layer, std::string_view field) const;
  bool SetParticleInstanceValue(std::string_view layer, std::string_view field, std::span<const double> values);

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
