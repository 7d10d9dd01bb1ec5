#pragma once

#include <atomic>
#include <string>

#include "Scene/MetalRender/Draws/DrawPreparation.h"
#include "Scene/MetalRender/MetalRender.h"
#include "Scene/MetalRender/MetalVideoTextures.h"
#include "Scene/MetalRender/Passes/CompiledGraph.h"
#include "Scene/MetalRender/Passes/DrawOrder.h"
#include "Scene/MetalRender/Passes/PassEncoder.h"
#include "Scene/MetalRender/Shortcuts/FrameShortcuts.h"
#include "Scene/MetalRender/Surface/FrameSlots.h"
#include "Scene/MetalRender/Surface/MetalDisplayOutput.h"
#include "Scene/MetalRender/Surface/MetalPosterCapture.h"
#include "Scene/MetalRender/Surface/PresentFeedback.h"
#include "Scene/MetalRender/Surface/PresentGate.h"
#include "Scene/MetalRender/Surface/Presentation.h"
#include "Scene/MetalRender/Surface/SurfaceState.h"
#include "Scene/MetalRender/Targets/SceneTargets.h"
#include "Scene/MetalRender/Targets/TargetSizing.h"
#include "Scene/MetalRender/Textures/SceneTextures.h"
#include "Scene/MetalRender/Videos/VideoPlaneDraws.h"

namespace zadaradud::metal {

// The renderer from inside: the parts that it owns, and the roads that lead through all of them. The parts hand their
// failures to these functions, which tell them to the host.
struct MetalRender::Impl {
  explicit Impl(const RendererSwitches& chosen) : switches(chosen) {}

  // GraphCompilation.cpp: from a render graph to passes that are ready to run, and the same for a new size.
  bool compile(Scene& scene, rg::RenderGraph& graph);
  bool resizeTargets(Scene& scene);
  struct PreparationEnd;
  bool prepareGraph(Scene& scene, rg::RenderGraph& graph, std::string& error);
  static bool bloomFollowedSize(Scene& scene);
  bool allocateTargets(const Scene& scene, std::string& error);
  bool prepareDraws(Scene& scene, std::string& error);

  // Frame.cpp: from these passes to a picture on the screen.
  bool drawFrame(Scene& scene, bool* presented);
  bool followSurface(Scene& scene);
  bool followOptimizationSwitch(Scene& scene);
  void refreshLights(Scene& scene);
  void refreshDrawOrder(Scene& scene);
  void followClearColour(const Scene& scene);
  void labelFrame(gpu::CommandBuffer& commands) const;
  bool encodeClears(Scene& scene, gpu::CommandBuffer& commands, std::string& error);
  bool writeUniforms(Scene& scene, std::string& error);
  bool uploadGeometry(std::string& error);
  bool abandonFrame(std::string error);

  // FrameEnd.cpp: the scene's picture goes to the screen, if that shows another one, and to whoever wants a poster.
  bool present(const Scene& scene, gpu::CommandBuffer& commands, FrameSlots::Taken& slot, bool* presented);
  bool frameDidWork() const;
  render::PresentationKey presentationKey(const Scene& scene) const;
  bool compose(const Scene& scene, gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& target, bool live);
  MetalPosterCapture::Result encodePoster(const Scene& scene, gpu::CommandBuffer& commands, Extent2D size);
  PosterResult servicePosterRequest(const Scene& scene);
  void refreshDisplayOutput(Scene& scene);

  // Videos/VideoSteps.cpp
  bool openVideos(Scene& scene, std::string& error);
  bool refreshVideos(Scene& scene, gpu::CommandBuffer& commands, std::string& error);

  // MetalRender.cpp: its life.
  gpu::Ref<gpu::Layer> findLayer(const MetalRenderInitInfo& info);
  bool adoptSurface(const MetalRenderInitInfo& info, gpu::Ref<gpu::Layer> newLayer);
  void releaseSurface();
  void releaseGraph();
  void releaseHeld();       // what the graphs before left for the next one
  void placementChanged();  // of the picture on the surface
  void prepareBackdrop();

  // The end of every failure: its text is what the host reads after the false.
  bool fail(std::string text);
  void invalidatePresentedFrame() { presentGate.Invalidate(); }

  const RendererSwitches switches;
  MetalRenderInitInfo host;  // its callbacks
  GpuContext gpu;
  SurfaceState surface;
  bool inited = false;
  std::string lastError;

  CompiledGraph graph;
  bool graphCompiled = false;
  Scene* compiledScene = nullptr;

  TargetSizing sizing{gpu, surface};
  SceneTargets targets{gpu};
  MetalVideoTextures videos;
  SceneTextures textures{gpu, targets, videos};
  DrawPreparation draws{gpu, targets, textures};
  VideoPlaneDraws planeDraws{gpu, graph, targets, textures, draws, videos};
  DrawOrder order;
  FrameShortcuts shortcuts{switches, gpu, graph, targets, textures, videos};
  Presentation presentation{gpu};
  PassEncoder passes{graph, targets, textures, shortcuts, presentation};

  MetalPosterCapture poster;
  std::unique_ptr<MetalDisplayOutput> displayOutput;  // only for a scene that ends in linear colours
  bool hdrOutput = false;                             // the last scene did

  FrameSlots slots;
  FrameWork work;                // of the frame that is being made, or was last
  bool frameCommitted = false;   // since the compilation
  bool missedTheScreen = false;  // the last frame did
  render::UnchangedPresentGate presentGate;
  const std::shared_ptr<PresentFeedback> presentFeedback = std::make_shared<PresentFeedback>();
  double presentHold = 0;  // seconds
  RendererCounters* counters = nullptr;
  std::atomic<std::uint8_t> videoPath{0};
};

}  // namespace zadaradud::metal
