#include "Scene/IShaderValueUpdater.h"
#include "Scene/Lighting/MoveLights.h"
#include "Scene/Lighting/PlanarReflection.h"
#include "Scene/Lighting/UpdateSceneShadows.h"
#include "Scene/Lighting/UpdateSceneVolumetrics.h"
#include "Scene/MetalRender/Draws/GeometryUpload.h"
#include "Scene/MetalRender/Draws/UniformWriting.h"
#include "Scene/MetalRender/GpuLabels.h"
#include "Scene/MetalRender/MetalRenderImpl.h"
#include "Scene/MetalRender/Passes/WholeTextures.h"
#include "Scene/MetalRender/Videos/VideoPlaneDraw.h"
#include "Scene/Scene.h"

namespace zadaradud::metal {
namespace {

// The time in which the updater may keep what it packed for all draws of a frame.
class DrawingTime {
 public:
  explicit DrawingTime(IShaderValueUpdater* updater) : updater_(updater) {
    if (updater_) updater_->BeginDraw();
  }
  ~DrawingTime() {
    if (updater_) updater_->EndDraw();
  }
  DrawingTime(const DrawingTime&) = delete;
  DrawingTime& operator=(const DrawingTime&) = delete;

 private:
  IShaderValueUpdater* updater_;
};

std::string SizeText(double width, double height) {
  return std::to_string(static_cast<std::uint32_t>(width)) + "x" + std::to_string(static_cast<std::uint32_t>(height));
}

}  // namespace

bool MetalRender::Impl::drawFrame(Scene& scene, bool* presented) {
  if (presented) *presented = false;
  if (!inited || !graphCompiled || !surface.layer) return false;
  work = {};
  if (!followSurface(scene) || !followOptimizationSwitch(scene)) return false;
  refreshLights(scene);
  const DrawingTime drawing(scene.shaderValueUpdater.get());
  refreshDrawOrder(scene);

  FrameSlots::Taken slot(slots);
  const auto commands = gpu.queue->commandBuffer();
  if (!commands) return fail("a Metal command buffer could not be created");
  if (GpuLabelsOn()) labelFrame(*commands);

  std::string error;
  if (!encodeClears(scene, *commands, error)) return abandonFrame(error);
  textures.refreshRuntimeImages(scene);
  if (!refreshVideos(scene, *commands, error)) return abandonFrame(error);
  if (!writeUniforms(scene, error)) return abandonFrame(error);
  followClearColour(scene);
  if (shortcuts.beginFrame(slots.current(), work)) {
    if (!uploadGeometry(error)) return abandonFrame(error);
    if (!passes.encode(*commands, scene, slots.current(), work, error)) return abandonFrame(error);
  }
  return present(scene, *commands, slot, presented);
}

bool MetalRender::Impl::followSurface(Scene& scene) {
  if (sizing.followFramingSwitch(scene)) shortcuts.invalidate();
  return !sizing.resizePending() || resizeTargets(scene);
}

bool MetalRender::Impl::followOptimizationSwitch(Scene& scene) {
  if (!shortcuts.switchWasTurned()) return true;
  invalidatePresentedFrame();
  std::string error;
  return shortcuts.applySceneOptimizationSetting(scene, error) || fail(std::move(error));
}

void MetalRender::Impl::refreshLights(Scene& scene) {
  UpdateSceneReflection(scene);
  MoveLightsWithTheirLayers(scene);
  const bool cookies = textures.lightCookiesPrepared();
  // Where no draw reads a light's matrix, none is worked out.
  if (!scene.shadows.views.empty() || cookies || draws.readsShadowProjection()) UpdateSceneShadows(scene);
  if (cookies) textures.refreshLightCookie(scene);
  UpdateSceneVolumetrics(scene);
}

void MetalRender::Impl::refreshDrawOrder(Scene& scene) {
  if (!order.refresh(scene, graph, targets)) return;
  shortcuts.followOrder();
  targets.bindPasses(scene, graph);
  invalidatePresentedFrame();
}

void MetalRender::Impl::labelFrame(gpu::CommandBuffer& commands) const {
  const auto [width, height] = surface.layer->drawableSize();
  const gpu::TextureDesc& output = targets.output()->desc();
  commands.setLabel("scene frame " + SizeText(output.width, output.height) + " on " + SizeText(width, height));
}

// Those that scripts asked for, and the first ones of new textures. They stay queued until a frame was committed.
bool MetalRender::Impl::encodeClears(Scene& scene, gpu::CommandBuffer& commands, std::string& error) {
  if (!scene.effectClears.empty() && !shortcuts.settle(error)) return false;
  for (const Scene::EffectClear& clear : scene.effectClears) {
    // A target that borrows its texture gets a new picture before anybody reads it.
    const std::string_view name = scene.ResolveRenderTargetName(clear.target);
    if (!targets.hasOwnTexture(name)) continue;
    const auto& texture = targets.texture(name);
    const Vector4f& c = clear.colour;
    targets.pendingClears.push_back({texture, {c[0], c[1], c[2], c[3]}});
    shortcuts.invalidate();
  }
  scene.effectClears.clear();

  for (const SceneTargets::Clear& clear : targets.pendingClears) {
    if (EncodeClear(commands, clear.texture, clear.colour)) continue;
    error = "a render target could not be cleared";
    return false;
  }
  return true;
}

bool MetalRender::Impl::writeUniforms(Scene& scene, std::string& error) {
  std::byte* block = graph.uniforms[slots.current()]->contents();
  for (std::size_t i = 0; i < graph.passes.size(); ++i) {
    if (!PassDraws(graph, i)) continue;
    const ScenePassDescription& pass = graph.passes[i];
    PreparedPass& prepared = graph.prepared[i];
    if (prepared.uniformLength != 0 || prepared.drawsVideoPlanes)
      WriteUniforms(scene, pass, prepared, textures, videos,
                    prepared.drawsVideoPlanes ? prepared.videoPlane->uniforms : block + prepared.uniformOffset, error);
  }
  if (scene.shaderValueUpdater) scene.shaderValueUpdater->FrameEnd();
  return error.empty();
}

void MetalRender::Impl::followClearColour(const Scene& scene) {
  const Vector3f& c = scene.clearColor;
  for (ScenePassDescription& pass : graph.passes)
    if (pass.clearToSceneColor) pass.clearColor = {c[0], c[1], c[2], 1};
}

bool MetalRender::Impl::uploadGeometry(std::string& error) {
  for (std::size_t i = 0; i < graph.passes.size(); ++i) {
    PreparedPass& pass = graph.prepared[i];
    if (!pass.dynamicGeometry || !shortcuts.outcome(i).draws || shortcuts.outcome(i).kept) continue;
    if (!UploadDynamicMesh(*gpu.device, graph.passes[i], pass, slots.current(), error)) return false;
  }
  return true;
}

// The next frame starts from what this one found: whatever it encoded never runs.
bool MetalRender::Impl::abandonFrame(std::string error) {
  shortcuts.undoFrame();
  videos.undoFrame();
  return fail(std::move(error));
}

}  // namespace zadaradud::metal
