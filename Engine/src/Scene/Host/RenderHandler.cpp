#include "Scene/Host/RenderHandler.h"

#include <cmath>
#include <exception>
#include <utility>

#include "Runtime/Events/MediaEvents.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud {

RenderHandler::RenderHandler(MainHandler& main) : main_(main), contentWake_(std::make_shared<ContentWakeTarget>()) {
  frameTimer.SetCounters(&counters);
  contentWake_->timer = &frameTimer;
  publishPauseReasons();
}

RenderHandler::~RenderHandler() {
  if (surface_ && surface_->posters) surface_->posters->setTrigger({});
  {
    const std::lock_guard lock(contentWake_->mutex);
    contentWake_->timer = nullptr;
  }
  frameTimer.Stop();
  destroyRenderer();
}

void RenderHandler::destroyRenderer() {
  if (renderer_) renderer_->destroy();
  renderer_.reset();
}

void RenderHandler::onMessageReceived(const std::shared_ptr<looper::Message>& message) {
  std::int32_t number = -1;
  if (!message->findInt32("cmd", &number)) return;
  const auto command = static_cast<RenderCommand>(number);
  try {
    run(command, *message);
  } catch (const std::exception& error) {
    commandFailed(command, error.what());
  } catch (...) {
    commandFailed(command, "unknown error");
  }
  if (command != RenderCommand::Frame && command != RenderCommand::SystemMediaArtwork) frameTimer.RequestFrame();
}

// What goes wrong while a scene is put on the screen is a failure of that scene; anything else costs the command alone.
void RenderHandler::commandFailed(RenderCommand command, const std::string& reason) {
  switch (command) {
    case RenderCommand::Frame:
      return failFrame(reason);
    case RenderCommand::SetScene:
      return holdFailedScene(SceneFailureStage::Compile, reason);
    case RenderCommand::InitSurface:
    case RenderCommand::BeginSurfaceReconfigure:
    case RenderCommand::FinishSurfaceReconfigure:
      return holdFailedScene(SceneFailureStage::Surface, reason);
    default:
      ZLOG_ERROR("render command %d failed: %s", static_cast<int>(command), reason.c_str());
  }
}

void RenderHandler::run(RenderCommand command, const looper::Message& message) {
  switch (command) {
    case RenderCommand::InitSurface: {
      std::shared_ptr<RenderInitInfo> info;
      if (message.findObject("info", &info) && info) initSurface(info);
      break;
    }
    case RenderCommand::SetScene:
      takeScene();
      break;
    case RenderCommand::MediaEventJson: {
      std::string event;
      if (!message.findString("value", &event) || !media_.enabled()) break;
      media_.retain(event);
      if (scene_ && scene_->runtime) scene_->runtime->media->DispatchMediaEventJson(event);
      break;
    }
    case RenderCommand::SystemMediaArtwork: {
      std::shared_ptr<ArtworkPayload> artwork;
      if (!message.findObject("artwork", &artwork) || !artwork) break;
      if (media_.showArtwork(scene_ ? scene_->imageSource.get() : nullptr, *artwork)) frameTimer.RequestFrame();
      break;
    }
    case RenderCommand::ApplyProjectProperties:
      applyPropertyPreview();
      break;
    case RenderCommand::Stop: {
      bool paused = false;
      if (message.findBool("paused", &paused)) setPaused(paused);
      break;
    }
    case RenderCommand::Frame:
      frame();
      break;
    case RenderCommand::RefreshDisplayOutput:
      if (scene_ && rendererReady()) renderer_->RefreshDisplayOutput(*scene_);
      break;
    case RenderCommand::BeginSurfaceReconfigure:
      beginReconfigure(message);
      break;
    case RenderCommand::FinishSurfaceReconfigure:
      finishReconfigure(message);
      break;
    case RenderCommand::PosterRequest:
      if (renderer_ && scene_ && !framesStopped_ &&
          renderer_->ServicePosterRequest(*scene_) == metal::PosterResult::Failed)
        ZLOG_ERROR("desktop poster export failed: %s", renderer_->lastError().c_str());
      break;
    default:
      setPresentation(command, message);
  }
}

void RenderHandler::setPaused(bool paused) {
  playing_ = !paused;
  if (playing_ && renderer_) renderer_->InvalidatePresentedFrame();
  applyTimerRule();
  pauseVideos();
  refreshFrameDemand();
  publishPauseReasons();
}

// A paused wallpaper shows a whole picture, whenever the pause came.
bool RenderHandler::pictureFinished() const {
  return !rendererReady() || (progress_.finished() && !renderer_->MissedTheScreen());
}

void RenderHandler::applyTimerRule() {
  if ((playing_ || !pictureFinished()) && !framesStopped_ && scene_) {
    frameTimer.Run();
  } else {
    frameTimer.Stop();
  }
}

void RenderHandler::pauseVideos() {
  if (renderer_) renderer_->SetVideoPlaybackPaused(!playing_ || !frameTimer.Running() || framesStopped_);
}

void RenderHandler::publishPauseReasons() {
  const std::uint64_t reasons =
      (frameTimer.Running() ? 0 : 1) | (framesStopped_ || !rendererReady() ? 2 : 0) | (scene_ ? 0 : 4);
  counters.Set(RendererCounters::pauseReasons, reasons);
}

void RenderHandler::pointerChanged() {
  if (status_.pointerWakes) frameTimer.RequestFrame();
}

bool RenderHandler::previewProperties(PropertyMap choices) {
  const std::lock_guard lock(waitingMutex_);
  const bool first = !waitingPreview_;
  waitingPreview_ = std::move(choices);
  return first;
}

bool RenderHandler::handOver(std::shared_ptr<Scene> scene, std::string cachePath) {
  const std::lock_guard lock(waitingMutex_);
  waitingPreview_.reset();  // it was for the scene before
  waitingScene_.swap(scene);
  waitingCachePath_ = std::move(cachePath);
  return !scene;
}

void RenderHandler::forgetWaiting() {
  const std::lock_guard lock(waitingMutex_);
  waitingPreview_.reset();
  waitingScene_.reset();
}

}  // namespace zadaradud
