#include "Runtime/SceneChanges.h"

#include <algorithm>
#include <utility>

#include "Runtime/Layers/IsInside.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"

namespace zadaradud {

namespace {

bool HasVolumetrics(const Scene* scene) {
  return scene && scene->volumetricsQuality != 0 && scene->volumetricsRebuild != nullptr;
}

}  // namespace

void SceneChanges::MarkSceneGraphMutated(const char*) { sceneGraphMutated_ = true; }
void SceneChanges::MarkRenderTargetsResized(const char*) { renderTargetsResized_ = true; }
bool SceneChanges::ConsumeSceneGraphMutationFlag() { return std::exchange(sceneGraphMutated_, false); }
bool SceneChanges::ConsumeRenderTargetResizeFlag() { return std::exchange(renderTargetsResized_, false); }

void SceneChanges::MarkShadowsStale(const char* reason) {
  Scene* const scene = context_.scene;
  if (!scene || !scene->shadows.enabled) return;
  scene->shadows.topologyChanged = true;
  MarkSceneGraphMutated(reason);
}

void SceneChanges::InvalidateShadowTopology() { MarkShadowsStale("shadow-light"); }
void SceneChanges::InvalidateShadowVisibility() { MarkShadowsStale("shadow-visibility"); }
void SceneChanges::InvalidateShadowCasters() { MarkShadowsStale("shadow-caster"); }

void SceneChanges::InvalidateVolumetricTopology() {
  if (!HasVolumetrics(context_.scene)) return;
  context_.scene->volumetricsDirty = true;
  MarkSceneGraphMutated("volumetric-light");
}

void SceneChanges::InvalidateVolumetricVisibility(const SceneNode* node) {
  if (!node || !HasVolumetrics(context_.scene)) return;
  const bool hasVolumetricLight = std::ranges::any_of(context_.scene->lights, [&](const auto& light) {
    return light->Has(SceneLight::kCastVolumetrics) && IsInside(light->node.get(), node);
  });
  if (hasVolumetricLight) InvalidateVolumetricTopology();
}

void SceneChanges::RequestShownLayerGraph() {
  if (!context_.scene) return;
  for (const std::weak_ptr<SceneNode>& omitted : context_.scene->omittedNodes) {
    const std::shared_ptr<SceneNode> node = omitted.lock();
    if (node && node->VisibleInTree()) return MarkSceneGraphMutated("shown-layer");
  }
}

}  // namespace zadaradud
