#include <string>
#include <utility>

#include "Runtime/Events/AudioResponse.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Events/MediaEvents.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/Host/MainHandler.h"
#include "Scene/Host/RenderHandler.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/MetalRender/Passes/SupportChecks.h"
#include "Scene/Parse/PostProcessing/ColourOptions.h"
#include "Scene/Parse/Shaders/VideoPlaneVariants.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud {

void RenderHandler::takeScene() {
  std::shared_ptr<Scene> scene;
  std::string cachePath;
  {
    const std::lock_guard lock(waitingMutex_);
    scene.swap(waitingScene_);
    cachePath.swap(waitingCachePath_);
  }
  if (scene) setScene(std::move(scene), std::move(cachePath));
}

void RenderHandler::setScene(std::shared_ptr<Scene> scene, std::string cachePath) {
  if (!replaceCurrentScene(std::move(scene))) return;
  firstFrameReported_ = scenePlayed_ = false;
  progress_ = {};
  sceneDuringReconfigure_ = reconfiguring_;
  if (reconfiguring_) {
    clearHeldFailure();
  } else {
    resumeFrames();
  }
  applyTimerRule();

  equipSceneRuntime();
  applyUserOptions(false);
  CancelSceneMetalVariants();
  cachePath_ = std::move(cachePath);
  if (renderer_) renderer_->SetPipelineArchivePath(cachePath_);
  commitAudioRequirement();
  main_.sendPointerInputCapability(scene_->acceptsPointerInput);

  if (!reconfiguring_) selectSceneBackend();
  media_.replayArtwork(scene_->imageSource.get());
  if (!reconfiguring_ && heldFailure_ == SceneFailureStage::None) rebuildRenderGraph();
  publishPauseReasons();
  refreshFrameDemand();
}

bool RenderHandler::replaceCurrentScene(std::shared_ptr<Scene> scene) {
  const bool cleared = !renderer_ || renderer_->clearLastRenderGraph();
  graph_.reset();
  if (!cleared) {
    stopFrames(Health::Stopped);
    return false;
  }
  if (scene_ && scene_->runtime) scene_->runtime->audio->SetAudioRequirementListener({});
  const bool pointerBefore = !scene_ || scene_->acceptsPointerInput;
  scene_.swap(scene);
  if (!pointerBefore || !scene_->acceptsPointerInput) pointer.forgetEdges();
  return true;
}

void RenderHandler::equipSceneRuntime() {
  SceneRuntimeContext* runtime = scene_->runtime.get();
  if (!runtime) return;
  // The scripts of the scene before have only just ended, and may have stored something.
  if (ISceneScriptStorage* storage = runtime->ScriptStorage()) storage->Refresh();
  runtime->texts->SetContentWakeHandler([wake = contentWake_] {
    const std::lock_guard lock(wake->mutex);
    if (wake->timer) wake->timer->RequestFrame();
  });
  if (surface_)
    runtime->input->SetScreenResolution({static_cast<float>(surface_->width), static_cast<float>(surface_->height)});
  runtime->media->SetMediaIntegrationEnabled(media_.enabled());
  if (media_.enabled()) media_.replayTo(*runtime);
}

void RenderHandler::selectSceneBackend() {
  if (!scene_ || !surface_) return;
  SceneBackendSelection selection = metal::EvaluateMetalSupport(*scene_);
  if (selection.failureStage != SceneFailureStage::None)
    return holdFailedScene(selection.failureStage, std::move(selection.reason));
  if (!rendererReady() || renderer_->deviceLost()) {
    std::string error;
    if (!createMetal(error)) {
      if (error.empty()) error = "the native renderer could not be prepared";
      return holdFailedScene(SceneFailureStage::Prepare, std::move(error));
    }
    reapplySurfaceState();
  }
  setSceneBackendSelection(std::move(selection));
}

void RenderHandler::commitAudioRequirement() {
  ++audioGeneration_;
  bool needed = false;
  if (scene_->runtime) {
    scene_->runtime->audio->SetAudioRequirementListener(main_.audioRequirementReporter(audioGeneration_));
    needed = scene_->runtime->audio->SceneRequiresAudioResponse();
  }
  main_.sendAudioRequirement(audioGeneration_, needed);
}

void RenderHandler::applyPropertyPreview() {
  std::optional<PropertyMap> choices;
  {
    const std::lock_guard lock(waitingMutex_);
    if (waitingScene_) return;  // the preview is for that one, and has another command behind its own
    choices.swap(waitingPreview_);
  }
  if (!choices || !scene_ || !scene_->runtime) return;
  std::vector<std::string> held = scene_->runtime->properties->PreviewProjectPropertyOverride(*choices).heldAtLoad;
  if (held == heldPropertyNames_) return;
  heldPropertyNames_ = std::move(held);
  std::string names;
  for (const std::string& name : heldPropertyNames_) names += (names.empty() ? "" : ", ") + name;
  if (!names.empty())
    ZLOG_INFO("property preview: held at the loaded value until the scene loads again: %s", names.c_str());
}

void RenderHandler::applyUserOptions(bool mayRebuild) {
  if (!scene_) return;
  const WeUserOptions& options = presentation_.options;
  UpdateColourOptions(*scene_, options);
  if (!scene_->shaderValueUpdater) return;
  scene_->shaderValueUpdater->SetUserMouseParallax(options.mouseParallax);
  const bool changed = std::exchange(userParallax_, options.mouseParallax) != options.mouseParallax;
  // Without a surface no graph can be built; the next surface brings a new one anyway.
  if (changed && mayRebuild && graph_ && rendererReady()) rebuildRenderGraph();
}

}  // namespace zadaradud
