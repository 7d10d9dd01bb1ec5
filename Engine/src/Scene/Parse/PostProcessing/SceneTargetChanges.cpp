#include "Scene/Parse/PostProcessing/SceneTargetChanges.h"

#include <utility>

#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/TargetNames.h"

namespace zadaradud {

SceneRenderTarget& PutSceneRenderTarget(Scene& scene, UndoList& undo, const std::string& name, SceneRenderTarget target,
                                        PreviousTargets* previous) {
  std::optional<SceneRenderTarget> before;
  if (const SceneRenderTarget* const existing = Find(scene.renderTargets, name)) before = *existing;
  if (previous) previous->try_emplace(name, before);
  undo.push_back([&scene, name, before = std::move(before)] { RestoreSceneRenderTarget(scene, name, before); });
  return scene.renderTargets.insert_or_assign(name, std::move(target)).first->second;
}

void RunUndo(UndoList& undo) {
  while (!undo.empty()) {
    const std::function<void()> newest = std::move(undo.back());
    undo.pop_back();
    newest();
  }
}

void RestoreSceneRenderTarget(Scene& scene, std::string_view name, const std::optional<SceneRenderTarget>& previous) {
  if (previous)
    scene.renderTargets.insert_or_assign(std::string(name), *previous);
  else
    scene.renderTargets.erase(std::string(name));
}

void ApplyDefaultDepthTarget(ParseContext& ctx) {
  Scene& scene = *ctx.scene;
  SceneRenderTarget* const output = Find(scene.renderTargets, kOutputTarget);
  if (!output) return;
  const bool perspective = scene.mainCamera && scene.mainCamera->projection.perspective;
  if (!ctx.multisampledModels && !perspective) return;
  output->hasDepth = true;

  // Volumetric light behind things needs their depth; until now its target only held the place.
  SceneRenderTarget* const back = Find(scene.renderTargets, kVolumetricsDepthTarget);
  if (!back) return;
  back->width = output->width;
  back->height = output->height;
  back->baseWidth = output->baseWidth;
  back->baseHeight = output->baseHeight;
  back->screenBound = output->screenBound;
  back->relativeTo = output->relativeTo;
  back->screenRoot = output->screenRoot;
  back->scale = output->scale;
  back->sizeRounding = output->sizeRounding;
  back->fixedResolution = false;
}

}  // namespace zadaradud
