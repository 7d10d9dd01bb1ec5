#include <algorithm>
#include <cmath>
#include <exception>
#include <utility>

#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/Events/MediaEvents.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/Host/MainHandler.h"
#include "Scene/Host/RenderHandler.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/MetalRender/Textures/VideoPlaneSampling.h"
#include "Scene/Parse/Shaders/VideoPlaneVariants.h"
#include "Scene/Particle/ParticleSystem.h"
#include "Scene/RenderCommon/SceneToRenderGraph.h"
#include "Scene/RenderGraph/DemandReasons.h"
#include "Scene/RenderGraph/SceneOptimization.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

// Why a scene needs frames, beside what its shaders and its runtime say.
constexpr std::uint32_t kParticles = 0x4;
constexpr std::uint32_t kNotJudged = RenderStatus::kNotJudged;
constexpr std::uint32_t kUnfinished = RenderStatus::kUnfinished;
constexpr std::uint32_t kPointer = 0x10000;

constexpr float kShortestStep = 0.0001f, kLongestStep = 0.25f;  // seconds

}  // namespace

void RenderHandler::frame() {
  // The timer is stopped as well, so nobody waits for the end of this frame.
  if (framesStopped_) return counters.Add(RendererCounters::frameCommandsIgnored);
  counters.Add(RendererCounters::frameCommands);
  frameTimer.FrameBegin();
  // A paused wallpaper draws no frame too many: each run shows the same first picture.
  if (scene_ && graph_ && rendererReady() && (playing_ || !pictureFinished())) runFrame();
  frameTimer.FrameEnd();
  refreshFrameDemand();
  if (!playing_) {
    applyTimerRule();
    publishPauseReasons();
  }
}

void RenderHandler::runFrame() {
  Scene& scene = *scene_;
  const float step = frameStep();
  feedPointer(scene);
  scene.requiredFps = frameTimer.RequiredFps();
  if (scene.particles) scene.particles->Emitt();

  bool drawable = true;
  if (SceneRuntimeContext* runtime = scene.runtime.get()) {
    scenePlayed_ |= playing_;
    runtime->runtimeCamera->LeaveOutFade(!scenePlayed_);
    runtime->Tick(step);
    runtime->texts->PumpTextLayerCache();
    // The first frame may be the only one, and a clock must not show its placeholder in it.
    if (!scene.firstFramePresented) {
      runtime->texts->WaitForTextLayout();
      runtime->texts->PumpTextLayerCache();
    }
    for (const auto& [name, value] : runtime->media->TakeUserShortcutRequests()) main_.sendUserShortcut(name, value);
    drawable = followSceneChanges(scene);
  }
  if (drawable) {
    RequestSceneMetalVariants(scene, metal::MetalVideoPlaneSamplingEnabled(), cachePath_);
    status_.optimizationAtBuild = render::SceneOptimizationEnabled();
    if (scene.particles) scene.particles->RebuildVisibleMeshes();
    if (!draw(scene, step)) failFrame(renderer_->lastError());
  } else {
    counters.Add(RendererCounters::frameFailures);
  }
  if (scene.shaderValueUpdater) scene.shaderValueUpdater->FrameEnd();
}

float RenderHandler::frameStep() const {
  if (!playing_) return kShortestStep;  // a frame that only finishes the picture
  // Written so that no comparison lets a NaN through.
  const auto limited = [](float seconds) {
    return std::max(seconds < kLongestStep ? seconds : kLongestStep, kShortestStep);
  };
  return limited(presentation_.playbackRate * limited(static_cast<float>(frameTimer.IdeaTime())));
}

void RenderHandler::feedPointer(Scene& scene) {
  scene.surface = renderer_->SurfaceOf(scene);
  const PointerInput::State now = pointer.take();
  const Vector2f at = scene.surface.OnSurface(now.x, now.y);
  if (IShaderValueUpdater* uniforms = scene.shaderValueUpdater.get()) {
    uniforms->MouseInput(at.x(), at.y());
    uniforms->MouseButtonsInput(now.held | now.pressed);
    uniforms->FrameBegin();
  }
  if (!scene.runtime) return;
  HostInput& input = *scene.runtime->input;
  input.UpdatePresentedMargins();
  input.SetCursorInput(at.x(), at.y());
  input.SetCursorEnter(now.inside);
  input.SetCursorButtons(now.held, now.pressed, now.released);
  cursorWasInside_ = scene.runtime->cursor->DispatchCursorFrameEvents(cursorWasInside_);
}

// Scripts may have changed what there is to draw. False when that cannot be drawn any more.
bool RenderHandler::followSceneChanges(Scene& scene) {
  SceneChanges& changes = *scene.runtime->changes;
  const bool mutated = changes.ConsumeSceneGraphMutationFlag();
  const bool resized = changes.ConsumeRenderTargetResizeFlag();
  if (mutated) return rebuildRenderGraph();
  return !resized || renderer_->ResizeRenderTargets(scene) || rebuildRenderGraph();
}

bool RenderHandler::draw(Scene& scene, float step) {
  const bool unfinished = !progress_.finished();
  progress_.frame(playing_ && frameTimer.FrameWasRequested(), renderer_->FramesUntilSettled());
  renderer_->SetPresentHold(frameTimer.PresentHold().count());
  bool shown = false;
  if (!renderer_->drawFrame(scene, &shown)) return false;
  status_.videoPath = renderer_->VideoPath();
  scene.frameTime = step;
  scene.runTime += step;
  counters.Add(RendererCounters::framesDrawn);
  ++status_.framesDrawn;
  if (shown) {
    presented(scene);
  } else if (unfinished && progress_.finished()) {
    renderer_->ServicePosterRequest(scene);  // it waited for this frame, which had nothing new to show
  }
  return true;
}

void RenderHandler::presented(Scene& scene) {
  status_.framePresented();
  if (!std::exchange(presentedOnLayer_, true)) still_.Hide();
  if (!std::exchange(scene.firstFramePresented, true) && !firstFrameReported_) main_.sendFirstFrameOk();
}

// False when the scene is not drawn any more.
bool RenderHandler::rebuildRenderGraph() {
  if (!scene_) return true;
  const bool cleared = renderer_ && (!graph_ || renderer_->clearLastRenderGraphForRebuild());
  graph_.reset();
  if (!cleared) {
    if (heldFailure_ == SceneFailureStage::None) stopFrames(Health::Stopped);
    return false;
  }
  progress_.restart();
  std::string error;
  if (!buildRenderGraph(error)) {
    holdFailedScene(SceneFailureStage::Compile, std::move(error));
    return false;
  }
  main_.setQualityInForce(*scene_);
  applyPresentation();
  if (presentation_.fillMode) renderer_->UpdateCameraFillMode(*scene_, *presentation_.fillMode);
  if (scene_->runtime) {
    scene_->runtime->changes->ConsumeSceneGraphMutationFlag();
    scene_->runtime->changes->ConsumeRenderTargetResizeFlag();
  }
  status_.optimizationAtBuild = render::SceneOptimizationEnabled();
  resumeFrames();
  applyTimerRule();  // a failure had stopped the timer
  pauseVideos();
  publishPauseReasons();
  return true;
}

// Whatever is wrong with a scene that the user chose, or with what a script made of it, ends here.
bool RenderHandler::buildRenderGraph(std::string& error) {
  scene_->renderScale = presentation_.renderScale;
  scene_->resolution = CurrentSceneResolution();
  try {
    auto graph = sceneToRenderGraph(*scene_);
    if (graph && renderer_->compileRenderGraph(*scene_, *graph)) {
      graph_ = std::move(graph);
      return true;
    }
    error = renderer_->lastError();
    if (error.empty() && !graph) error = "the scene produced no render graph";
  } catch (const std::exception& exception) {
    error = exception.what();
  }
  return false;
}

std::uint32_t RenderHandler::evaluateSceneUpdateDemand() const {
  if (!scene_ || !rendererReady() || !graph_) return kNotJudged;
  if (!scene_->firstFramePresented) return kUnfinished;
  const std::uint32_t inputs = renderer_->ShaderUpdateDemandReasons();
  const IShaderValueUpdater* const uniforms = scene_->shaderValueUpdater.get();
  const std::uint32_t reasons =
      SceneDemandReasonsFromShaderInputs(inputs) |
      (SceneShaderInputsUsePointer(inputs) && uniforms && uniforms->PointerUnderWay() ? kPointer : 0) |
      (scene_->runtime ? scene_->runtime->DescribeTimeAdvancingWork() : kNotJudged) |
      (scene_->particles && scene_->particles->Active() ? kParticles : 0);
  return pictureFinished() ? reasons : reasons | kUnfinished;
}

void RenderHandler::refreshFrameDemand() {
  const bool onDemand = SceneOnDemandEnabled();
  const std::uint32_t reasons = evaluateSceneUpdateDemand() & (onDemand ? ~0u : kUnfinished);
  const bool rests = onDemand && reasons == 0;
  status_.demandReasons = reasons;
  status_.updateKind = rests ? 1 : 0;
  status_.pointerWakes = rendererReady() && SceneShaderInputsUsePointer(renderer_->ShaderUpdateDemandReasons());
  FrameTimer::FrameDemand demand;
  demand.mode = rests ? FrameTimer::FrameDemand::Mode::Idle : FrameTimer::FrameDemand::Mode::Continuous;
  frameTimer.SetFrameDemand(demand);
}

}  // namespace zadaradud
