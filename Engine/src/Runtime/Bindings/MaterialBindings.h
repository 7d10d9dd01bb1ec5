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
struct NodeVec3Animation;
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
  void RegisterMaterialAlphaAnimation(Material material, std::shared_ptr<ScalarAnimationPlayback> playback);
  void ForgetAlphaAnimation(const SceneMaterial& material);
  void RegisterMaterialColorAnimation(Materials materials, std::shared_ptr<const NodeVec3Animation> animation);
  void BindMaterialAlpha(Material material, Value value);
  void BindMaterialColor(std::string layer, Materials materials, Value value, bool callNow);
  void BindMaterialBrightness(Materials materials, Value value);
  DynamicValue* LayerColorValue(std::string_view layer) const;  // what BindMaterialColor bound last; null for none

  void AdvanceClocks(double dt);
  bool AlphaAnimationRuns() const;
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
  void ApplyMaterialAlphaBindings();
  void ApplyMaterialColorBindings();

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);
  struct Counts {
    std::size_t constants, alphas, colours;
  };
  Counts BindingCounts() const;
  void TrimBindings(const Counts& counts);

 private:
  static constexpr double kNoFrame = std::numeric_limits<double>::quiet_NaN();  // differs from every frame

  struct MaterialConstantBinding {
    std::weak_ptr<SceneMaterial> material;
    std::string constant;
    DynamicValue* value;  // of the context's values
    bool scripted;
    std::shared_ptr<const MaterialConstantAnimation> animation;  // null: the constant follows the value
    std::uint64_t seenVersion = 0;
    double animationFrame = kNoFrame;
    ShaderValue cache;  // what the material should have; empty until it is first worked out
  };
  struct MaterialAlphaBinding {
    std::weak_ptr<SceneMaterial> material;
    std::shared_ptr<ScalarAnimationPlayback> playback;
    double playbackFrame;
    bool advances;  // the first of those that share the playback moves it
  };
  struct MaterialColorBinding {
    std::vector<std::weak_ptr<SceneMaterial>> materials;
    std::shared_ptr<const NodeVec3Animation> animation;
    double animationFrame = kNoFrame;
  };

  static void SyncMaterialConstant(MaterialConstantBinding& binding, SceneMaterial& material);
  static void ApplyMaterialColorAnimation(MaterialColorBinding& binding);

  SceneRuntimeContext& context_;
  std::vector<MaterialConstantBinding> materialConstantBindings_;
  std::vector<MaterialAlphaBinding> materialAlphaBindings_;
  std::vector<MaterialColorBinding> materialColorBindings_;
  StringMap<DynamicValue*> layerColorValues_;
};

}  // namespace zadaradud
