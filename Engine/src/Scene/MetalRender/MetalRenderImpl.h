#pragma once

#include <atomic>
#include <string>
#include <string_view>

#include "Scene/MetalRender/CompiledGraph.h"
#include "Scene/MetalRender/DrawOrder.h"
#include "Scene/MetalRender/DrawPreparation.h"
#include "Scene/MetalRender/FrameShortcuts.h"
#include "Scene/MetalRender/FrameSlots.h"
#include "Scene/MetalRender/MetalRender.h"
#include "Scene/MetalRender/MetalVideoTextures.h"
#include "Scene/MetalRender/Presentation.h"
#include "Scene/MetalRender/SceneTargets.h"
#include "Scene/MetalRender/SceneTextures.h"
#include "Scene/MetalRender/SurfaceState.h"
#include "Scene/MetalRender/TargetSizing.h"
#include "Scene/RenderGraph/StaticSubgraphCache.h"

namespace zadaradud::metal {

// The renderer from inside: the parts that it owns, and the roads that lead through all of them. The parts report
// failures to these functions, and these to the host.
struct MetalRender::Impl {
  // GraphCompilation.cpp: from a render graph to passes that are ready to run, and the same for a new size.
  bool compile(Scene& scene, rg::RenderGraph& graph);
  bool resizeTargets(Scene& scene);

  void releaseGraph();

  // Frame.cpp: one picture.
  bool drawFrame(Scene& scene, bool* presented);

  // The end of every failure: the host reads the text after the false.
  bool fail(std::string text);
  void invalidatePresentedFrame() { presentedFrameValid = false; }
  bool adoptLayer(const MetalRenderInitInfo& info, const gpu::Ref<gpu::Layer>& layer);
  bool buildPresentation();
  void releasePresentation();
  void refreshFraming(Scene& scene);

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

  FrameSlots slots;
  bool frameCommitted = false;  // since the compilation
  bool presentedFrameValid = false;
  double presentHold = 0;  // seconds
  RendererCounters* counters = nullptr;
  std::atomic<std::uint8_t> videoPath{0};
};

}  // namespace zadaradud::metal
