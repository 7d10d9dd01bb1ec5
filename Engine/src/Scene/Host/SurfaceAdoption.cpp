#include <utility>

#include "Platform/Gpu/DeviceLoss.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Host/MainHandler.h"
#include "Scene/Host/RenderHandler.h"
#include "Scene/Host/SurfaceTicket.h"
#include "Scene/MetalRender/Surface/DisplayRefreshPeriod.h"
#include "Scene/Scene.h"

namespace zadaradud {

void RenderHandler::adoptRenderInitInfo(std::shared_ptr<RenderInitInfo> info) {
  progress_ = {};
  if (surface_ && surface_->posters) surface_->posters->setTrigger({});
  if (!surface_ || surface_->layer != info->layer) {
    presentedOnLayer_ = false;
    still_.Hide();
  }
  surface_ = std::move(info);
  frameTimer.SetDisplayRefreshPeriod(metal::DisplayRefreshPeriod(surface_->displayId));

  const auto posting = [this](RenderCommand command) {
    return [message = MakeCommand(shared_from_this(), command)] { message->post(); };
  };
  surface_->displayChanged = posting(RenderCommand::RefreshDisplayOutput);
  // A wallpaper at rest would not notice: the frame fails, and the host hears of it.
  deviceLoss_ = dispatch::notificationCentre().observe(std::string(gpu::kDeviceLost), nullptr,
                                                       [draw = posting(RenderCommand::Frame)](const auto&) { draw(); });
  if (surface_->posters) surface_->posters->setTrigger(posting(RenderCommand::PosterRequest));
  if (scene_ && scene_->runtime)
    scene_->runtime->input->SetScreenResolution(
        {static_cast<float>(surface_->width), static_cast<float>(surface_->height)});
}

void RenderHandler::initSurface(const std::shared_ptr<RenderInitInfo>& info) {
  adoptRenderInitInfo(info);
  const std::uint64_t epoch = surfaceEpoch_.fetch_add(1, std::memory_order_release) + 1;
  surfaceInitialised_.store(true, std::memory_order_release);
  reconfiguring_ = false;
  const bool selectionDeferred = std::exchange(sceneDuringReconfigure_, false);
  resumeFrames();
  if (renderer_) {
    renderer_->releaseSurface();
    takeNewSurface(selectionDeferred);
  }
  applyTimerRule();
  main_.sendCmdLoadScene(epoch);
  publishPauseReasons();
  // The graphics driver takes long to open, and may as well do so while "main" reads the scene.
  if (!surface_->layer->device()) surface_->layer->setDevice(gpu::systemDevice());
}

void RenderHandler::beginReconfigure(const looper::Message& message) {
  std::shared_ptr<SurfaceTicket> ticket;
  message.findObject("ticket", &ticket);
  TicketGuard guard(std::move(ticket));
  framesStopped_ = reconfiguring_ = true;
  frameTimer.Stop();
  pauseVideos();
  publishPauseReasons();
  still_.Hide();
  guard.result = !rendererReady() || renderer_->releaseSurface();
}

void RenderHandler::finishReconfigure(const looper::Message& message) {
  std::shared_ptr<SurfaceTicket> ticket;
  std::shared_ptr<RenderInitInfo> info;
  message.findObject("ticket", &ticket);
  TicketGuard guard(std::move(ticket));
  if (!message.findObject("info", &info) || !info) return;

  adoptRenderInitInfo(std::move(info));
  surfaceInitialised_.store(true, std::memory_order_release);
  reconfiguring_ = false;
  const bool selectionDeferred = std::exchange(sceneDuringReconfigure_, false) && scene_;
  if (renderer_) {
    guard.result = takeNewSurface(selectionDeferred);
  } else if (heldFailure_ != SceneFailureStage::None) {
    standInForFirstFrame();
    guard.result = true;
  } else {
    resumeFrames();
    if (selectionDeferred) selectSceneBackend();
    guard.result = !selectionDeferred || heldFailure_ != SceneFailureStage::None || rebuildRenderGraph();
    applyTimerRule();
  }
  publishPauseReasons();
}

// True when the scene is drawn on the new surface, or its failure is held and reported.
bool RenderHandler::takeNewSurface(bool selectionDeferred) {
  if (!renderer_->resetSurface(toMetalInitInfo())) {
    holdFailedScene(SceneFailureStage::Surface, renderer_->lastError());
    return false;
  }
  renderer_->InvalidatePresentedFrame();
  if (selectionDeferred) {
    selectSceneBackend();
    if (heldFailure_ != SceneFailureStage::None) return true;
  }
  // A scene that failed on the old surface gets another chance.
  if (scene_) {
    if (!rebuildRenderGraph()) return false;
  } else {
    resumeFrames();
  }
  applyTimerRule();
  pauseVideos();
  refreshFrameDemand();
  return true;
}

metal::MetalRenderInitInfo RenderHandler::toMetalInitInfo() const {
  metal::MetalRenderInitInfo info;
  info.layer = surface_->layer.get();
  info.width = surface_->width;
  info.height = surface_->height;
  info.requestedWidth = surface_->renderWidth;
  info.requestedHeight = surface_->renderHeight;
  info.scale = surface_->scale;
  info.displayChanged = surface_->displayChanged;
  info.hdrAllowed = surface_->hdr;
  info.displayId = surface_->displayId;
  if (const auto& posters = surface_->posters) {
    // A playing wallpaper soon has a better picture than one that its camera fades in.
    info.posterRequested = [this, posters] {
      const bool fades = playing_ && scene_->runtime && scene_->runtime->runtimeCamera->Fading();
      return progress_.finished() && !fades && posters->wanted();
    };
    info.posterReady = [posters](std::span<const std::byte> pixels, std::uint32_t width, std::uint32_t height,
                                 bool bgra) { posters->ready(pixels, width, height, bgra); };
    info.posterEnded = [posters] { posters->askAgainIfWaiting(); };
  }
  return info;
}

bool RenderHandler::createMetal(std::string& error) {
  destroyRenderer();
  auto renderer = std::make_unique<metal::MetalRender>();
  if (!renderer->init(toMetalInitInfo())) {
    error = renderer->lastError();
    return false;
  }
  renderer_ = std::move(renderer);
  if (!cachePath_.empty()) renderer_->SetPipelineArchivePath(cachePath_);
  return true;
}

void RenderHandler::reapplySurfaceState() {
  renderer_->SetCounters(&counters);
  applyPresentation();
  pauseVideos();
  if (!scene_) return;
  scene_->renderScale = presentation_.renderScale;
  scene_->resolution = CurrentSceneResolution();
}

void RenderHandler::applyPresentation() {
  renderer_->SetZadaradudScalingMode(presentation_.scalingMode);
  renderer_->SetZadaradudScalingFactor(presentation_.scalingFactor);
  renderer_->SetZadaradudFraming(presentation_.framing);
  renderer_->SetZadaradudHorizontalFlip(presentation_.horizontalFlip);
  renderer_->SetVideoPlaybackRate(presentation_.playbackRate);
}

}  // namespace zadaradud
