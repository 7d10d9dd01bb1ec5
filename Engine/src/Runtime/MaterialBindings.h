// Ties live values and animations to the constants, colours and alpha of materials, which it holds weakly.
#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <string>
#include <unordered_set>
#include <vector>

#include "Runtime/ScalarAnimation.h"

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
  void RegisterMaterialColorAnimation(Materials materials, std::shared_ptr<const NodeVec3Animation> animation);
  void BindMaterialAlpha(Material material, Value value);
  void BindMaterialColor(std::string layer, Materials materials, Value value, bool callNow);
  void BindMaterialBrightness(Materials materials, Value value);

  void AdvanceClocks(double dt);
  bool AlphaAnimationRuns() const;
  bool ConstantsChangeByThemselves() const;  // by an animation or a script
  // Of layers that are gone.
  void ForgetMaterials(const std::unordered_set<const SceneMaterial*>& gone);

  void ApplyMaterialConstantBindings();
  void ApplyMaterialAlphaBindings();
  void ApplyMaterialColorBindings();

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
