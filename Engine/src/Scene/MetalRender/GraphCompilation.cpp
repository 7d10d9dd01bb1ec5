#include <algorithm>

#include "Runtime/GeneralSettings.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/IImageParser.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/MetalRender/MetalRenderImpl.h"
#include "Scene/MetalRender/Passes/GraphDemand.h"
#include "Scene/MetalRender/Passes/PassDescriptions.h"
#include "Scene/MetalRender/Passes/SupportChecks.h"
#include "Scene/MetalRender/Textures/SmallPictures.h"
#include "Scene/RenderCommon/SceneToRenderGraph.h"
#include "Scene/Scene.h"

namespace zadaradud::metal {
namespace {

constexpr std::uint32_t kUniformAlignment = 256;
constexpr std::uint32_t kMostUniformBytes = 256 << 20;  // of all draws together

// Readers of pictures may leave out what the surface is too small to show.
void TellSurfaceSize(Scene& scene, const SurfaceState& surface, const TargetSizing& sizing) {
  if (!scene.imageSource) return;
  if (scene.followsSurface)
    scene.imageSource->SetTextureSurfaceSize(0, 0);
  else
    scene.imageSource->SetTextureSurfaceSize(surface.width, surface.height, sizing.sceneScale(scene));
}

// The screen is the whole picture, also while only a part of it is drawn: shaders take its shape from there.
void TellScreenSize(Scene& scene, const TargetSizing& sizing) {
  if (!scene.shaderValueUpdater) return;
  const std::uint32_t width = sizing.renderWidth(), height = sizing.renderHeight();
  const render::SceneRasterWindow& window = sizing.window();
  scene.shaderValueUpdater->SetScreenSize(static_cast<std::int32_t>(window.cropped() ? window.fullWidth : width),
                                          static_cast<std::int32_t>(window.cropped() ? window.fullHeight : height));
  scene.shaderValueUpdater->SetTexelSize(1 / static_cast<float>(width), 1 / static_cast<float>(height));
}

}  // namespace

// What the last graph left, and pictures that are read ahead, serve one preparation, also one that an exception ends:
// the readers look at live properties, which change as soon as frames go on.
struct MetalRender::Impl::PreparationEnd {
  Impl& renderer;
  Scene& scene;

  ~PreparationEnd() {
    renderer.releaseHeld();
    if (scene.imageSource) scene.imageSource->ReadAhead({});
  }
};

bool MetalRender::Impl::compile(Scene& scene, rg::RenderGraph& renderGraph) {
  releaseGraph();
  std::string error;
  {
    const PreparationEnd end{*this, scene};
    graphCompiled = prepareGraph(scene, renderGraph, error);
  }
  if (!graphCompiled) return fail(std::move(error));
  compiledScene = &scene;
  lastError.clear();
  return true;
}

bool MetalRender::Impl::prepareGraph(Scene& scene, rg::RenderGraph& renderGraph, std::string& error) {
  sizing.alignWindow(scene, renderGraph);
  sizing.resolve(scene);
  TellSurfaceSize(scene, surface, sizing);
  if (bloomFollowedSize(scene)) {
    const std::unique_ptr<rg::RenderGraph> resized = sceneToRenderGraph(scene);
    if (!resized) {
      error = "the resized HDR scene produced no render graph";
      return false;
    }
    renderGraph = std::move(*resized);
    sizing.resolve(scene);
  }

  GiveLevelsToSmallPictures(scene, renderGraph);
  error = MetalGraphRejection(scene, renderGraph);
  if (!error.empty()) return false;
  refreshDisplayOutput(scene);
  if (!BuildScenePassDescriptions(scene, renderGraph, graph.passes, error)) return false;
  targets.selectSampleCounts(scene, graph.passes);
  order.compile(scene, graph, targets);
  if (!allocateTargets(scene, error)) return false;
  textures.collectRuntimeImages(scene, graph.passes);
  textures.refreshRuntimeImages(scene);
  if (!openVideos(scene, error)) return false;  // first, or clips would be read as pictures
  textures.readPicturesAhead(scene, graph.passes);
  if (!prepareDraws(scene, error)) return false;
  TellScreenSize(scene, sizing);
  graph.framesUntilSettled = CountFramesUntilSettled(graph);
  // In this order: a texture that is given up before its first clear has never taken memory.
  shortcuts.planTargets(scene);
  return targets.clearNew(scene, error);
}

// Bloom in high dynamic range has as many levels as the picture can be halved to. True when its passes are others now.
bool MetalRender::Impl::bloomFollowedSize(Scene& scene) {
  return scene.hdr && scene.runtime && scene.runtime->general->RefreshSceneGeneralPostProcesses();
}

// Also what copies need: they are drawn where their ends differ.
bool MetalRender::Impl::allocateTargets(const Scene& scene, std::string& error) {
  const render::CopyAliases& aliases = shortcuts.planCopyElision(scene);
  if (!targets.allocate(scene, graph.passes, aliases, error) || !targets.allocateDepth(graph.passes, error))
    return false;
  for (std::size_t i = 0; i < graph.passes.size(); ++i) {
    const ScenePassDescription& pass = graph.passes[i];
    if (pass.kind != MetalPassKind::Copy) continue;
    const auto& target = targets.texture(pass.target);
    if (!target && shortcuts.copyIsElided(i)) continue;
    if (!target) {
      error = "a copy step targets an image that does not exist";
      return false;
    }
    if (!presentation.ensurePipeline(target->desc().format, PresentTransfer::Copy, error)) return false;
  }
  return true;
}

bool MetalRender::Impl::prepareDraws(Scene& scene, std::string& error) {
  graph.prepared.resize(graph.passes.size());
  std::uint32_t length = 0;
  for (std::size_t i = 0; i < graph.passes.size(); ++i) {
    if (graph.passes[i].kind != MetalPassKind::Draw) continue;
    PreparedPass& pass = graph.prepared[i];
    if (!draws.prepare(scene, graph.passes[i], pass, error)) return false;
    if (pass.uniformLength == 0) continue;
    pass.uniformOffset = (length + kUniformAlignment - 1) / kUniformAlignment * kUniformAlignment;
    if (pass.uniformLength > kMostUniformBytes - pass.uniformOffset) {
      error = "uniform storage could not be allocated";
      return false;
    }
    length = pass.uniformOffset + pass.uniformLength;
  }
  for (auto& buffer : graph.uniforms) {
    buffer = gpu.device->makeBuffer(std::max(length, kUniformAlignment));
    if (buffer) continue;
    error = "uniform storage could not be allocated";
    return false;
  }
  return true;
}

bool MetalRender::Impl::resizeTargets(Scene& scene) {
  if (!inited || !graphCompiled) return fail("there is no compiled graph to resize");
  poster.invalidate();
  frameCommitted = false;
  invalidatePresentedFrame();
  // It may be for one text that grew: the feedback buffers of other layers go on.
  shortcuts.holdTargetsForRebuild();
  sizing.resolve(scene);
  TellScreenSize(scene, sizing);

  for (ScenePassDescription& pass : graph.passes) {
    const auto follow = [&](const std::string& name, std::int32_t& width, std::int32_t& height) {
      const SceneRenderTarget* const target = Find(scene.renderTargets, name);
      if (!target || target->width <= 0 || target->height <= 0) return;
      width = target->width;
      height = target->height;
    };
    follow(pass.target, pass.targetWidth, pass.targetHeight);
    if (pass.kind == MetalPassKind::Copy) follow(pass.source, pass.sourceWidth, pass.sourceHeight);
  }

  std::string error;
  const bool allocated = allocateTargets(scene, error);
  targets.releaseHeld();
  if (!allocated) {
    sizing.setResizePending();  // the next frame tries again
    return fail(std::move(error));
  }
  shortcuts.planTargets(scene);
  targets.clearNewInNextFrame(scene);
  lastError.clear();
  return true;
}

}  // namespace zadaradud::metal
