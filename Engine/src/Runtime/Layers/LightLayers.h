// The scene's lights, as scripts know them: by the layer's name and the words of the scene format.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Utils/StringMap.h"

namespace zadaradud {

class SceneRuntimeContext;
class SceneNode;
struct SceneLight;

class LightLayers {
 public:
  explicit LightLayers(SceneRuntimeContext& context);
  ~LightLayers();

  void RegisterLightLayer(std::string name, SceneLight* light, std::string kindWord);
  std::optional<std::vector<double>> NodeLightMember(std::string_view name, std::string_view member) const;
  bool SetNodeLightMember(std::string_view name, std::string_view member, std::span<const double> values);
  std::optional<std::string> NodeLightKind(std::string_view name) const;
  bool SetNodeLightKind(std::string_view name, std::string kindWord);

  // Puts out the lights of a destroyed layer and of all below it.
  void ForgetLights(const SceneNode& layer);

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);

 private:
  struct LightLayerBinding {
    SceneLight* light;  // of the scene, or of those below
    std::string kindWord;
  };

  SceneRuntimeContext& context_;
  StringMap<LightLayerBinding> lightLayers_;
  std::vector<std::unique_ptr<SceneLight>> goneLights_;
};

}  // namespace zadaradud
