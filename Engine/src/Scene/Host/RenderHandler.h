// The "render" thread of a wallpaper: the scene that is shown, and the renderer that draws it.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "Looper/Handler.h"
#include "Looper/Message.h"
#include "Platform/Dispatch/NotificationCentre.h"
#include "Project/RuntimeScalarValue.h"
#include "Scene/Host/HostMessages.h"
#include "Scene/Host/MediaRelay.h"
#include "Scene/Host/PictureProgress.h"
#include "Scene/Host/PointerInput.h"
#include "Scene/Host/RenderInitInfo.h"
#include "Scene/Host/RenderStatus.h"
#include "Scene/Host/SceneHostRecords.h"
#include "Scene/Host/StillPreview.h"
#include "Scene/MetalRender/MetalRender.h"
#include "Scene/RenderGraph/RenderGraph.h"
#include "Scene/SceneBackendSelection.h"
#include "Scene/Timer/FrameTimer.h"
#include "Scene/WeUserOptions.h"
#include "Utils/RendererCounters.h"

namespace zadaradud {

class MainHandler;
class Scene;

// Owned by the main handler. Commands, and all that is not marked otherwise, run on the "render" thread.
class RenderHandler final : public looper::Handler {
 public:
  explicit RenderHandler(MainHandler& main);
  ~RenderHandler() override;

  void onMessageReceived(const std::shared_ptr<looper::Message>& message) override;

  // Any thread, from here on.
  bool surfaceInitialised() const { return surfaceInitialised_.load(std::memory_order_acquire); }
  std::uint64_t surfaceEpoch() const { return surfaceEpoch_.load(std::memory_order_acquire); }  // grows with each one
  const RenderStatus& status() const { return status_; }
  void pointerChanged();  // asks for a frame when the scene looks at the pointer
  // What waits for the render thread, until its command comes. A newer one takes its place; true when there was none.
  bool previewProperties(PropertyMap choices);
  bool handOver(std::shared_ptr<Scene> scene, std::string cachePath);
  // After the thread has ended.
  void destroyRenderer();
  void forgetWaiting();

  PointerInput pointer;
  RendererCounters counters;
  FrameTimer frameTimer;

 private:
  using Health = RenderStatus::Health;

  // Lets the scene's own threads ask for a frame, and outlives this handler.
  struct ContentWakeTarget {
    std::mutex mutex;
    FrameTimer* timer = nullptr;
  };

  // What the host chose, for every scene and renderer to come.
  struct Presentation {
    ZadaradudFraming framing;
    float renderScale = 1;
    float playbackRate = 1;  // of the scene's time and its videos
    std::optional<FillMode> fillMode;
    ZadaradudScalingMode scalingMode = ZadaradudScalingMode::Fit;
    double scalingFactor = 1;
    bool horizontalFlip = false;
    WeUserOptions options;
  };

  void run(RenderCommand command, const looper::Message& message);
  void commandFailed(RenderCommand command, const std::string& reason);

  // SceneInstallation.cpp
  void takeScene();
  void setScene(std::shared_ptr<Scene> scene, std::string cachePath);
  bool replaceCurrentScene(std::shared_ptr<Scene> scene);
  void equipSceneRuntime();
  void selectSceneBackend();
  void commitAudioRequirement();
  void applyPropertyPreview();
  void applyUserOptions(bool mayRebuild);

  // SurfaceAdoption.cpp
  void initSurface(const std::shared_ptr<RenderInitInfo>& info);
  void adoptRenderInitInfo(std::shared_ptr<RenderInitInfo> info);
  void beginReconfigure(const looper::Message& message);
  void finishReconfigure(const looper::Message& message);
  bool takeNewSurface(bool selectionDeferred);
  bool createMetal(std::string& error);
  metal::MetalRenderInitInfo toMetalInitInfo() const;
  void reapplySurfaceState();
  void applyPresentation();

  // PresentationSettings.cpp
  void setPresentation(RenderCommand command, const looper::Message& message);

  // FrameRun.cpp
  void frame();
  void runFrame();
  float frameStep() const;
  void feedPointer(Scene& scene);
  bool followSceneChanges(Scene& scene);
  bool draw(Scene& scene, float step);
  void presented(Scene& scene);
  bool rebuildRenderGraph();
  bool buildRenderGraph(std::string& error);
  std::uint32_t evaluateSceneUpdateDemand() const;
  void refreshFrameDemand();

  // SceneFailure.cpp
  void reportFailure(SceneFailureStage stage, std::string reason, Health health);
  void holdFailedScene(SceneFailureStage stage, std::string reason);
  void failFrame(std::string reason);
  void stopFrames(Health health);
  void resumeFrames();
  void standInForFirstFrame();
  void showStillIfNothingDrawn();
  void clearHeldFailure();
  void setSceneBackendSelection(SceneBackendSelection selection);

  void setPaused(bool paused);
  void applyTimerRule();
  void pauseVideos();
  void publishPauseReasons();
  bool pictureFinished() const;
  bool rendererReady() const { return renderer_ && renderer_->inited(); }

  MainHandler& main_;
  const std::shared_ptr<ContentWakeTarget> contentWake_;
  surface::StillPreview still_;
  std::shared_ptr<RenderInitInfo> surface_;
  dispatch::NotificationCentre::Observation deviceLoss_;
  std::shared_ptr<Scene> scene_;
  std::unique_ptr<rg::RenderGraph> graph_;
  std::unique_ptr<metal::MetalRender> renderer_;  // goes before what it draws
  std::string cachePath_;

  bool playing_ = true;
  bool framesStopped_ = false;  // a failure is held, or the surface is being exchanged
  bool reconfiguring_ = false;
  bool sceneDuringReconfigure_ = false;  // it came meanwhile, and waits for the new surface
  SceneFailureStage heldFailure_ = SceneFailureStage::None;
  bool firstFrameReported_ = false;  // of a scene that never got to the screen
  bool presentedOnLayer_ = false;
  bool cursorWasInside_ = false;
  bool scenePlayed_ = false;  // it was drawn while the wallpaper was not paused
  PictureProgress progress_;
  bool userParallax_ = true;

  Presentation presentation_;
  MediaRelay media_;
  std::vector<std::string> heldPropertyNames_;
  std::uint64_t audioGeneration_ = 0;

  std::mutex waitingMutex_;  // guards what waits
  std::optional<PropertyMap> waitingPreview_;
  std::shared_ptr<Scene> waitingScene_;
  std::string waitingCachePath_;

  std::atomic<bool> surfaceInitialised_ = false;
  std::atomic<std::uint64_t> surfaceEpoch_ = 0;
  RenderStatus status_;
};

}  // namespace zadaradud
