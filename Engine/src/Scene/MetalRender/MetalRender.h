#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "Scene/MetalRender/FrameWork.h"
#include "Scene/MetalRender/RendererSwitches.h"
#include "Scene/MetalRender/Surface/ScalingLayout.h"
#include "Scene/SceneSwitches.h"
#include "Scene/SurfaceView.h"

namespace zadaradud {

class RendererCounters;
class Scene;

// How much of the scene its cameras show on a surface of another shape.
enum class FillMode : std::uint8_t { Canvas = 0, Fit = 1, Fill = 2 };

namespace rg {
class RenderGraph;
}

namespace render {
// Fits the cameras "global" and "global_perspective" of the scene to a surface of that size.
void ApplyCameraFillMode(Scene& scene, FillMode mode, std::uint32_t width, std::uint32_t height);
}  // namespace render

namespace metal {

// The brightest white that a display shows, as a multiple of plain white: now, and at best.
struct MetalDisplayCharacteristics {
  float headroom = 1, potentialHeadroom = 1;
};

// The surface that the host hands over. The renderer copies what it needs.
struct MetalRenderInitInfo {
  void* layer = nullptr;  // a gpu::Layer; the host keeps it alive
  std::uint16_t width = 0, height = 0;
  std::uint16_t requestedWidth = 0, requestedHeight = 0;
  double scale = 1;
  bool hdrAllowed = true;
  std::uint32_t displayId = 0;

  // On the main thread, when the layer or the display's headroom changed: time for RefreshDisplayOutput.
  std::function<void()> displayChanged;
  // In place of asking the display's screen; may be empty.
  std::function<MetalDisplayCharacteristics(std::uint32_t displayId)> displayCharacteristics;

  std::function<bool()> posterRequested;
  // Called on the GPU's completion thread.
  std::function<void(std::span<const std::byte> pixels, std::uint32_t width, std::uint32_t height, bool bgra)>
      posterReady;
  // A capture was delivered or went stale: time to see whether a request still waits. On either thread.
  std::function<void()> posterEnded;
};

enum class PosterResult : std::int32_t { NotWanted = 0, Started = 1, NotReady = 2, Busy = 3, Failed = 4 };

// Draws a scene into a layer. The scene host owns one per wallpaper and calls it on its render thread alone:
//
//   init, the setters; for every render graph clearLastRenderGraph or clearLastRenderGraphForRebuild, then
//   compileRenderGraph; drawFrame again and again; releaseSurface and resetSurface around a change of the surface;
//   destroy.
//
// A function that answers false has left its reason in lastError(). The scene outlives its compiled graph.
class MetalRender {
 public:
  explicit MetalRender(const RendererSwitches& switches = RendererSwitchesOfEnvironment());
  ~MetalRender();
  MetalRender(const MetalRender&) = delete;
  MetalRender& operator=(const MetalRender&) = delete;

  bool init(const MetalRenderInitInfo& info);
  bool inited() const;
  bool deviceLost() const;  // nothing can be drawn any more: another renderer is needed
  bool releaseSurface();
  bool resetSurface(const MetalRenderInitInfo& info);
  void destroy();  // waits until the GPU is done with all frames

  bool clearLastRenderGraph();            // before the graph of another scene
  bool clearLastRenderGraphForRebuild();  // before a new graph of the same scene, which takes over what it can
  bool compileRenderGraph(Scene& scene, rg::RenderGraph& graph);

  // True when the frame was handled; `presented`, which may be null, then tells whether it went to the screen.
  bool drawFrame(Scene& scene, bool* presented);
  PosterResult ServicePosterRequest(Scene& scene);

  // False also when the caller has to build the render graph anew.
  bool ResizeRenderTargets(Scene& scene);
  bool ApplyRenderScale(Scene& scene, rg::RenderGraph& graph, double scale, SceneResolution resolution);
  void RefreshDisplayOutput(Scene& scene);
  void UpdateCameraFillMode(Scene& scene, FillMode mode);

  // True when the caller has to build the render graph anew.
  bool SetZadaradudScalingMode(ZadaradudScalingMode mode);
  void SetZadaradudScalingFactor(double factor);
  void SetZadaradudFraming(const ZadaradudFraming& framing);
  void SetZadaradudHorizontalFlip(bool flip);

  void SetPipelineArchivePath(std::string folder);
  void SetDisplayId(std::uint32_t displayId);
  void SetPresentHold(std::int64_t nanoseconds);  // how long each picture stays on the screen at least
  void InvalidatePresentedFrame();                // the next frame is shown even when nothing changed
  void SetVideoPlaybackPaused(bool paused);
  void SetVideoPlaybackRate(float rate);
  void SetCounters(RendererCounters* counters);  // the host's; null detaches them

  std::uint8_t VideoPath() const;  // how videos reached the last frame; 0 without any. Any thread.
  // As bits of shader_input: what the last frame depends on that may change by itself, and whether it differed from the
  // one before, since then the next one may, too. 0 at rest.
  std::uint32_t ShaderUpdateDemandReasons() const;
  bool MissedTheScreen() const;                     // the last frame is not shown there; the next one makes it good
  std::uint32_t FramesUntilSettled() const;         // after a change, since layers may show others that are drawn later
  SurfaceView SurfaceOf(const Scene& scene) const;  // where its picture lies
  const std::string& lastError() const;

  // For whoever wants to know what the shortcuts save.
  const FrameWork& LastFrameWork() const;
  std::size_t TargetTextureCount() const;

  // The samples per pixel that this machine offers for a wish.
  static std::uint32_t SelectSampleCountForDevice(std::uint32_t requested);

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace metal
}  // namespace zadaradud
