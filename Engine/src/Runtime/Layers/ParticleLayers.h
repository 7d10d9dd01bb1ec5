// The scene's particles, as scripts play and change them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace zadaradud {

class ParticleSubSystem;
class ParticleSystem;
class SceneRuntimeContext;

class ParticleLayers {
 public:
  explicit ParticleLayers(SceneRuntimeContext& context) : context_(context) {}

  bool HasParticleLayer(std::string_view layer) const;
  // "play", "pause", "stop", "emit" with a count, or "isPlaying".
  bool ParticlePlayback(std::string_view layer, std::string_view verb, std::int32_t count);
  // The fields are those of "instanceoverride", with "colorn" for the colour. A write takes effect at the next step,
  // and reads see it at once. A colour that is not set reads -1, a point that is not set has the largest float as its
  // x.
  std::optional<std::vector<double>> ParticleInstanceValue(std::string_view layer, std::string_view field) const;
  bool SetParticleInstanceValue(std::string_view layer, std::string_view field, std::span<const double> values);

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);

 private:
  ParticleSystem* System() const;  // null for none
  ParticleSubSystem* Find(std::string_view layer) const;

  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
