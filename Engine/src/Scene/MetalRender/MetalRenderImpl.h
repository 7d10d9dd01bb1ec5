#pragma once

#include <atomic>
#include <string>

#include "Scene/MetalRender/Draws/DrawPreparation.h"
#include "Scene/MetalRender/MetalRender.h"
#include "Scene/MetalRender/MetalVideoTextures.h"
#include "Scene/MetalRender/Passes/CompiledGraph.h"
#include "Scene/MetalRender/Passes/DrawOrder.h"
#include "Scene/MetalRender/Passes/FrameShortcuts.h"
#include "Scene/MetalRender/Passes/PassEncoder.h"
#include "Scene/MetalRender/Surface/FrameSlots.h"
#include "Scene/MetalRender/Surface/Presentation.h"
#include "Scene/MetalRender/Surface/SurfaceState.h"
#include "Scene/MetalRender/Targets/SceneTargets.h"
#include "Scene/MetalRender/Targets/TargetSizing.h"
#include "Scene/MetalRender/Textures/SceneTextures.h"
#include "Scene/RenderGraph/StaticSubgraphCache.h"

namespace zadaradud::metal {

// The renderer from inside: the parts that it owns, and the roads that lead through all of them. The parts hand their
// failures to these functions, which tell them to the host.
struct MetalRender::Impl {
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
  void refreshLights(Scene& scene);
  void refreshDrawOrder(Scene& scene);
  void followClearColour(const Scene& scene);
  void labelFrame(gpu::CommandBuffer& commands) const;
  bool encodeClears(Scene& scene, gpu::CommandBuffer& commands, std::string& error);
  bool writeUniforms(Scene& scene, std::string& error);
  bool uploadGeometry(std::string& error);
  bool present(const Scene& scene, gpu::CommandBuffer& commands, FrameSlots::Taken& slot, bool* presented);
  bool abandonFrame(std::string error);

  // MetalRender.cpp: its life.
  gpu::Ref<gpu::Layer> findLayer(const MetalRenderInitInfo& info);
  bool adoptSurface(const MetalRenderInitInfo& info, gpu::Ref<gpu::Layer> newLayer);
  void releaseSurface();
  void releaseGraph();
  void releaseHeld();       // what the graphs before left for the next one
  void placementChanged();  // of the picture on the surface

  // The end of every failure: its text is what the host reads after the false.
  bool fail(std::string text);
  void invalidatePresentedFrame() { presentedFrameHolds = false; }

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
  DrawOrder order;
  FrameShortcuts shortcuts;
  render::StaticSubgraphCache staticCache;
  Presentation presentation{gpu};
  PassEncoder passes{graph, targets, textures, shortcuts, presentation};

  FrameSlots slots;
  bool frameCommitted = false;       // since the compilation
  bool presentedFrameHolds = false;  // what is on the screen is still right; no frame asks yet
  double presentHold = 0;            // seconds
  RendererCounters* counters = nullptr;
  std::atomic<std::uint8_t> videoPath{0};
};

}  // namespace zadaradud::metal
