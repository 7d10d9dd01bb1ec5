#include "Scene/Parse/PostProcessing/SceneGeneralFactory.h"

#include <algorithm>
#include <exception>
#include <variant>

#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/PostProcessing/Bloom.h"
#include "Scene/Parse/PostProcessing/BloomBindings.h"
#include "Scene/Parse/PostProcessing/CameraFade.h"
#include "Scene/Parse/PostProcessing/HdrBloom.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using Process = std::shared_ptr<ScenePostProcess>;
using wpscene::WPSceneGeneral;

Process BloomOf(const Scene& scene) {
  const auto found = std::ranges::find_if(scene.postProcess, [](const Process& process) {
    return process->name == "__bloom" || process->name == "__hdr_bloom" || process->name == "__hdr_output";
  });
  return found == scene.postProcess.end() ? nullptr : *found;
}

bool MustBuild(const Scene& scene, const Process& bloom, bool wanted, std::int32_t iterations,
               const BloomBindings* bindings) {
  if (!bloom) return wanted || scene.hdr;
  if (bloom->name == "__hdr_output") return wanted;
  return scene.hdr && (!wanted || (bindings && bindings->levels != HDRBloomLevels(iterations, scene)));
}

template <class Visit>
void VisitPassNodes(const ScenePostProcess& process, Visit visit) {
  for (const auto& step : process.steps)
    if (const auto* pass = std::get_if<ScenePostProcessPass>(&step); pass && pass->node) visit(pass->node);
}

// The render graph that drew it is still there.
void Retire(Scene& scene, const Process& bloom) {
  VisitPassNodes(*bloom, [&](const std::shared_ptr<SceneNode>& node) {
    for (const auto& material : node->mesh->materials) scene.runtime->uniforms->ForgetSceneUniformMaterial(material);
    scene.runtime->runtimeLayers->RetireLayer(node);
  });
  std::erase(scene.postProcess, bloom);
}

void RemoveBloom(Scene& scene, const Process& bloom, BloomBindings* bindings) {
  Retire(scene, bloom);
  if (!bindings) return;
  for (const auto& [name, before] : bindings->previousTargets) RestoreSceneRenderTarget(scene, name, before);
  bindings->previousTargets.clear();
  bindings->material.reset();
  bindings->scatterMaterials.clear();
}

bool ReplaceBloom(ParseContext& ctx, const WPSceneGeneral& general, bool wanted, const Process& old,
                  const std::shared_ptr<BloomBindings>& bindings) {
  try {
    if (!BuildBloom(ctx, general, wanted, bindings)) return false;
  } catch (const std::exception& e) {
    ZLOG_ERROR("cannot enable scene bloom: %s", e.what());
    return false;
  }
  Scene& scene = *ctx.scene;
  if (old) Retire(scene, old);
  std::rotate(scene.postProcess.begin(), scene.postProcess.end() - 1, scene.postProcess.end());
  VisitPassNodes(*scene.postProcess.front(), [&](const std::shared_ptr<SceneNode>& node) {
    for (const auto& material : node->mesh->materials) scene.runtime->uniforms->AddSceneUniformMaterial(material);
  });
  return true;
}

}  // namespace

bool SceneGeneralFactory::operator()(std::uint32_t changes) const {
  const std::shared_ptr<Scene> scene = source.scene.lock();
  if (!scene || !scene->runtime) return false;
  const SceneRuntimeContext& runtime = *scene->runtime;
  WPSceneGeneral general = source.inputs->general;
  runtime.general->CopySceneGeneralSettings(general);

  const Process bloom = BloomOf(*scene);
  const bool wanted =
      general.bloom && (documentHadObjects || runtime.order->LayerCount() > 0) && scene->postProcessingLevel != 0;
  const bool removes = bloom && !wanted && !scene->hdr;
  if (removes) RemoveBloom(*scene, bloom, bindings.get());

  const RuntimeCamera& camera = *runtime.runtimeCamera;
  const bool builds = !removes && MustBuild(*scene, bloom, wanted, general.bloomhdriterations, bindings.get());
  // A fade that didn't load is tried again when a script asks, not with every new render graph.
  const bool fades =
      changes != 0 && general.camerafade && camera.GlobalCameraPathsActive() && !camera.HasCameraFadeNode();
  if (!builds && !fades) return removes;

  const LazyShaderParseScope scope(source.inputs->layerIndex);
  ParseContext ctx = MakeLazyParseContext(scene, *source.vfs, *source.inputs);
  const bool built = builds && ReplaceBloom(ctx, general, wanted, bloom, bindings);
  if (fades) BuildCameraFade(ctx, true);
  FlushPendingMetalTranslations(*scene);
  return removes || built || (fades && camera.HasCameraFadeNode());
}

}  // namespace zadaradud
