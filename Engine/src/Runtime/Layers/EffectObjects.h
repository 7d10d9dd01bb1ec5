// The effects of layers, as scripts know them. Each has an id, "effect:" and a number, that a script refers to it by.
#pragma once

#include <cstddef>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"
#include "Shader/WPShaderInfo.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;
struct SceneImageEffect;
struct SceneMaterial;

struct EffectMaterialPass {
  std::shared_ptr<SceneNode> node;
  std::shared_ptr<SceneMaterial> material;
  ShaderTextMap aliases;  // what scripts call a constant, and the uniform
  std::string name;
  std::set<std::string, std::less<>> radianAliases;  // given in degrees
};

class EffectObjects {
 public:
  explicit EffectObjects(SceneRuntimeContext& context) : context_(context) {}

  // listed: scripts find it through its layer, not only by its id. Gives the id; empty for a null effect.
  std::string RegisterEffectObject(std::string_view layer, std::shared_ptr<SceneImageEffect> effect,
                                   std::string_view name, std::vector<EffectMaterialPass> passes, bool listed);

  std::size_t LayerEffectCount(std::string_view layer) const;
  std::string LayerEffectReference(std::string_view layer, std::size_t index) const;
  std::string LayerEffectReferenceByName(std::string_view layer, std::string_view name) const;

  bool HasEffectObject(std::string_view id) const;
  std::string EffectObjectName(std::string_view id) const;
  bool EffectObjectVisible(std::string_view id) const;
  bool SetEffectObjectVisible(std::string_view id, bool visible);

  std::size_t EffectMaterialCount(std::string_view id) const;
  int EffectMaterialIndexByName(std::string_view id, std::string_view pass) const;  // -1 for none
  std::vector<float> EffectMaterialConstant(std::string_view id, std::size_t pass, std::string_view constant) const;
  bool SetEffectMaterialConstant(std::string_view id, std::size_t pass, std::string_view constant,
                                 std::span<const float> values);
  bool SetEffectMaterialProperty(std::string_view id, std::string_view property, std::span<const float> values,
                                 bool convertDegrees);
  bool RunEffectFunction(std::string_view id, std::string_view function);

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  struct EffectObject {
    std::string name;
    std::shared_ptr<SceneImageEffect> effect;  // never null
    std::vector<EffectMaterialPass> passes;
  };
  struct LayerEffects {
    std::vector<std::string> listed, unlisted;  // ids, in the order of registration
  };

  std::span<const std::string> ListedEffects(std::string_view layer) const;
  std::span<const EffectMaterialPass> PassesOf(std::string_view id) const;

  SceneRuntimeContext& context_;
  StringMap<EffectObject> effectObjects_;  // by id
  StringMap<LayerEffects> layerEffects_;
};

}  // namespace zadaradud
