// The scene's lights, as scripts know them: by the layer's name and the words of the scene format.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace zadaradud {

class SceneRuntimeContext;
struct SceneLight;

class LightLayers {
 public:
  explicit LightLayers(SceneRuntimeContext& context) : context_(context) {}

  void RegisterLightLayer(std::string name, SceneLight* light, std::string kindWord);
  std::optional<std::vector<double>> NodeLightMember(std::string_view name, std::string_view member) const;
  bool SetNodeLightMember(std::string_view name, std::string_view member, std::span<const double> values);
  std::optional<std::string> NodeLightKind(std::string_view name) const;
  bool SetNodeLightKind(std::string_view name, std::string kindWord);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
