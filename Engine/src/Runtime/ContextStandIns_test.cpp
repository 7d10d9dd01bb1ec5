// Plain forms of the bindings that settings and frames need, for those that have no source yet. They are weak: where
// the context does it itself, its own functions are linked.
#include <map>
#include <vector>

#include "Runtime/CameraBindings.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/EffectCards.h"
#include "Runtime/MaterialBindings.h"
#include "Runtime/NodeBindings.h"
#include "Runtime/NodeVec3Animation.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/SceneUniforms.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

struct TransformBinding {
  SceneNode* node;
  void (SceneNode::*set)(const Vector3f&);
  NodeBindings::Value value;
  NodeBindings::Animation animation;
};

std::vector<TransformBinding>& TransformsOf(const SceneRuntimeContext& context) {
  static std::map<std::weak_ptr<const void>, std::vector<TransformBinding>, std::owner_less<>> transforms;
  std::erase_if(transforms, [](const auto& entry) { return entry.first.expired(); });
  return transforms[context.livenessToken()];
}

}  // namespace

[[gnu::weak]] void NodeBindings::RegisterNodeTranslate(std::string, SceneNode* node, Value value, Animation animation) {
  TransformsOf(context_).push_back({node, &SceneNode::SetTranslate, std::move(value), std::move(animation)});
}
[[gnu::weak]] void NodeBindings::RegisterNodeScale(std::string, SceneNode* node, Value value, Animation animation) {
  TransformsOf(context_).push_back({node, &SceneNode::SetScale, std::move(value), std::move(animation)});
}
[[gnu::weak]] void NodeBindings::RegisterNodeRotation(std::string, SceneNode* node, Value value, Animation animation) {
  TransformsOf(context_).push_back({node, &SceneNode::SetRotation, std::move(value), std::move(animation)});
}
[[gnu::weak]] void NodeBindings::ApplyNodeTransformBindings() {
  for (const TransformBinding& binding : TransformsOf(context_)) {
    if (binding.animation) binding.value->update(binding.animation->Value());
    (binding.node->*binding.set)(binding.value->getVec3());
  }
}
[[gnu::weak]] void NodeBindings::ApplyNodeVisibilityBindings() {}
[[gnu::weak]] bool NodeBindings::HasScriptedValue() const { return false; }

[[gnu::weak]] void MaterialBindings::AdvanceClocks(double) {}
[[gnu::weak]] bool MaterialBindings::AlphaAnimationRuns() const { return false; }
[[gnu::weak]] bool MaterialBindings::ConstantsChangeByThemselves() const { return false; }
[[gnu::weak]] void MaterialBindings::ForgetMaterials(const std::unordered_set<const SceneMaterial*>&) {}
[[gnu::weak]] void MaterialBindings::ApplyMaterialConstantBindings() {}
[[gnu::weak]] void MaterialBindings::ApplyMaterialAlphaBindings() {}
[[gnu::weak]] void MaterialBindings::ApplyMaterialColorBindings() {}

[[gnu::weak]] void CameraBindings::AdvanceClocks(double) {}
[[gnu::weak]] bool CameraBindings::AnimationRuns() const { return false; }
[[gnu::weak]] void CameraBindings::ApplySceneZoomAnimation() {}
[[gnu::weak]] void CameraBindings::ApplyCameraShots() {}
[[gnu::weak]] void CameraBindings::ApplyPerspectiveCameraShots(double) {}
[[gnu::weak]] void CameraBindings::ApplyCameraShake() {}

[[gnu::weak]] void SceneUniforms::ApplySceneUniformBindings() {}
[[gnu::weak]] void EffectCards::ApplyEffectFinalBindings() {}
[[gnu::weak]] void EffectCards::ApplyPassthroughCards(bool) {}

}  // namespace zadaradud
