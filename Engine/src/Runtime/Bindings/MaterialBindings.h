// Ties live values and animations to the constants, colours and alpha of materials, which it holds weakly.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"
#include "Runtime/Settings/ScalarAnimation.h"
#include "Shader/ShaderValue.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class DynamicValue;
class SceneRuntimeContext;
struct SceneMaterial;

// The curves of an animated constant, one per component.
struct MaterialConstantAnimation {
  std::shared_ptr<ScalarAnimationPlayback> clock;
  std::array<ScalarAnimation, 4> curves;
  std::size_t count = 1;
};

class MaterialBindings {
 public:
  using Material = std::shared_ptr<SceneMaterial>;
  using Materials = std::vector<Material>;
  using Value = std::unique_ptr<DynamicValue>;

  explicit MaterialBindings(SceneRuntimeContext& context) : context_(context) {}

  void RegisterMaterialConstant(Material material, std::string constant, Value value,
                                std::shared_ptr<const MaterialConstantAnimation> animation);
  void BindMaterialColor(std::string layer, Materials materials, Value value, bool callNow);
  void BindMaterialBrightness(Materials materials, Value value);
  DynamicValue* LayerColorValue(std::string_view layer) const;  // what BindMaterialColor bound last; null for none

  bool ConstantsChangeByThemselves() const;  // by an animation or a script
  // Each of the copies follows what the original in its place follows.
  void CopyMaterialConstants(const Materials& originals, const Materials& copies);
  // What a script wrote to a bound constant stays, until the live value changes again.
  void AdoptMaterialConstant(const Material& material, std::string_view constant);
  // Of layers that are gone.
  void ForgetMaterials(const std::unordered_set<const SceneMaterial*>& gone);
  void ForgetValues(const std::unordered_set<const DynamicValue*>& gone);

  // A bound constant is written again whenever somebody else changed it.
  void ApplyMaterialConstantBindings();

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);
  std::size_t ConstantCount() const { return materialConstantBindings_.size(); }
  void TrimConstants(std::size_t count);

 private:
  static constexpr double kNoFrame = std::numeric_limits<double>::quiet_NaN();  // differs from every frame

  struct MaterialConstantBinding {
    std::weak_ptr<SceneMaterial> material;
    std::string constant;
    DynamicValue* value;                                         // of the context's values
    bool scripted;                                               // until its script fails to start
    std::shared_ptr<const MaterialConstantAnimation> animation;  // null: the constant follows the value
    std::uint64_t seenVersion = 0;
    double animationFrame = kNoFrame;
    ShaderValue cache;  // what the material should have; empty until it is first worked out
  };

  static void SyncMaterialConstant(MaterialConstantBinding& binding, SceneMaterial& material);

  SceneRuntimeContext& context_;
  std::vector<MaterialConstantBinding> materialConstantBindings_;
  StringMap<DynamicValue*> layerColorValues_;
};

}  // namespace zadaradud
