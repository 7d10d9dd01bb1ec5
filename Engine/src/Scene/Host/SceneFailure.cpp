#include <utility>

#include "Scene/Host/MainHandler.h"
#include "Scene/Host/PreviewImage.h"
#include "Scene/Host/RenderHandler.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud {

void RenderHandler::setSceneBackendSelection(SceneBackendSelection selection) {
  selection.decided = true;
  if (selection.failureStage != SceneFailureStage::None) {
    ZLOG_ERROR("scene cannot be drawn with native Metal (%s): %s; holding the %s", InWords(selection.failureStage),
               selection.reason.c_str(), presentedOnLayer_ ? "last frame" : "preview picture");
  } else {
    ZLOG_INFO("scene backend: native_metal");
  }
  status_.setBackendSelection(std::move(selection));
}

void RenderHandler::clearHeldFailure() {
  if (std::exchange(heldFailure_, SceneFailureStage::None) == SceneFailureStage::None) return;
  status_.setBackendSelection({renderer_ != nullptr, {}, {}});
}

// Only the first failure of a scene counts: what follows it follows from it. The host hears of one that ends a scene
// which was on the screen; of any other it hears through the first frame.
void RenderHandler::reportFailure(SceneFailureStage stage, std::string reason, Health health) {
  const bool first = heldFailure_ == SceneFailureStage::None;
  if (first) {
    if (renderer_ && renderer_->deviceLost()) reason = "the graphics card was reset, or its driver was replaced";
    if (reason.empty()) reason = "the native renderer could not draw this wallpaper";
    heldFailure_ = stage;
    setSceneBackendSelection({true, stage, std::move(reason)});
  }
  stopFrames(health);
  // Last, for the host may ask at once how things stand.
  if (first && scene_ && scene_->firstFramePresented) main_.sendRenderFailure();
  standInForFirstFrame();
}

void RenderHandler::holdFailedScene(SceneFailureStage stage, std::string reason) {
  if (stage == SceneFailureStage::Unsupported) {
    destroyRenderer();
    graph_.reset();
  }
  reportFailure(stage, std::move(reason), Health::Stopped);
}

void RenderHandler::failFrame(std::string reason) {
  counters.Add(RendererCounters::frameFailures);
  ++status_.framesFailed;
  reportFailure(SceneFailureStage::Frame, std::move(reason), Health::FrameFailed);
}

void RenderHandler::stopFrames(Health health) {
  status_.health = health;
  framesStopped_ = true;
  frameTimer.Stop();
  pauseVideos();
  publishPauseReasons();
}

void RenderHandler::resumeFrames() {
  framesStopped_ = false;
  status_.health = Health::Well;
  clearHeldFailure();
}

// The wallpaper's preview picture stands in for a scene that never got to the screen, and counts as its first frame.
void RenderHandler::standInForFirstFrame() {
  if (!scene_) return;
  showStillIfNothingDrawn();
  if (firstFrameReported_ || scene_->firstFramePresented) return;
  firstFrameReported_ = true;
  main_.sendFirstFrameOk();
}

void RenderHandler::showStillIfNothingDrawn() {
  if (presentedOnLayer_ || !surface_ || !surface_->layer) return;
  const std::string picture = surface::FindPreviewImage(scene_->sourcePath);
  std::string error;
  if (picture.empty()) {
    ZLOG_INFO("no preview picture to show for the wallpaper that cannot be drawn: %s", scene_->sourcePath.c_str());
  } else if (!still_.Show(surface_->layer, picture, error)) {
    ZLOG_INFO("preview picture not shown: %s", error.c_str());
  }
}

}  // namespace zadaradud
