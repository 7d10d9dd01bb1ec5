#include "Scene/IShaderValueUpdater.h"
#include "Scene/Lighting/PlanarReflection.h"
#include "Scene/Lighting/UpdateSceneShadows.h"
#include "Scene/Lighting/UpdateSceneVolumetrics.h"
#include "Scene/MetalRender/Draws/GeometryUpload.h"
#include "Scene/MetalRender/Draws/UniformWriting.h"
#include "Scene/MetalRender/GpuLabels.h"
#include "Scene/MetalRender/MetalRenderImpl.h"
#include "Scene/MetalRender/Passes/ClearEncoding.h"
#include "Scene/Scene.h"
#include "Utils/EnvironmentSwitch.h"
#include "Utils/RendererCounters.h"

namespace zadaradud::metal {
namespace {

// Off, pictures are shown as soon as they are ready.
bool PresentPacingSwitch() {
  static const bool on = SwitchedOnByEnvironment("ZORVANE_VSYNC_PACING");
  return on;
}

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
  if (!followSurface(scene)) return false;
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
  if (!videos.beginFrame(scene, *commands, error)) return abandonFrame(error);
  if (!writeUniforms(scene, error)) return abandonFrame(error);
  followClearColour(scene);
  shortcuts.plan(graph, *graph.uniforms[slots.current()]);
  if (!uploadGeometry(error)) return abandonFrame(error);
  if (!passes.encode(*commands, scene, slots.current(), error)) return abandonFrame(error);
  return present(scene, *commands, slot, presented);
}

bool MetalRender::Impl::followSurface(Scene& scene) {
  if (sizing.followFramingSwitch(scene)) staticCache.InvalidateAll();
  return !sizing.resizePending() || resizeTargets(scene);
}

void MetalRender::Impl::refreshLights(Scene& scene) {
  UpdateSceneReflection(scene);
  const bool cookies = textures.lightCookiesPrepared();
  // Where no draw reads a light's matrix, none is worked out.
  if (!scene.shadows.views.empty() || cookies || draws.readsShadowProjection()) UpdateSceneShadows(scene);
  if (cookies) textures.refreshLightCookie(scene);
  UpdateSceneVolumetrics(scene);
}

void MetalRender::Impl::refreshDrawOrder(Scene& scene) {
  if (!order.refresh(scene, graph, targets)) return;
  staticCache.SetExecutionOrder(graph.order);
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
  for (const Scene::EffectClear& clear : scene.effectClears) {
    const auto& texture = targets.texture(scene.ResolveRenderTargetName(clear.target));
    if (!texture) continue;
    const Vector4f& c = clear.colour;
    targets.pendingClears.push_back({texture, {c[0], c[1], c[2], c[3]}});
    staticCache.InvalidateAll();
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
  IShaderValueUpdater* updater = scene.shaderValueUpdater.get();
  std::byte* block = graph.uniforms[slots.current()]->contents();
  for (std::size_t i = 0; i < graph.passes.size(); ++i) {
    if (!PassDraws(graph, i)) continue;
    const ScenePassDescription& pass = graph.passes[i];
    PreparedPass& prepared = graph.prepared[i];
    if (prepared.uniformLength != 0)
      WriteUniforms(scene, pass, prepared, textures, videos, block + prepared.uniformOffset, error);
    else if (updater && !pass.depthOnly)
      updater->SceneDrawWithoutUniforms(pass.node, pass.materialIndex, pass.camera);
  }
  if (updater) updater->FrameEnd();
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
    if (!pass.dynamicGeometry || !PassDraws(graph, i)) continue;
    if (shortcuts.targetHoldsPicture(i) || shortcuts.drawLeavesNoTrace(i)) continue;
    if (!UploadDynamicMesh(*gpu.device, graph.passes[i], pass, slots.current(), error)) return false;
  }
  return true;
}

bool MetalRender::Impl::present(const Scene& scene, gpu::CommandBuffer& commands, FrameSlots::Taken& slot,
                                bool* presented) {
  // Without a drawable the picture is not shown, but what later frames build on is drawn.
  const auto drawable = surface.layer->nextDrawable();
  if (drawable) {
    std::string error;
    const gpu::TextureDesc& shown = drawable->texture()->desc();
    const Composition plan = PlanComposition(surface, scene, sizing.window(), shown.width, shown.height);
    if (!presentation.encodeComposition(commands, drawable->texture(), targets.output(), plan, error)) {
      if (!error.empty()) fail(std::move(error));
      return abandonFrame("the frame could not be composed onto the surface");
    }
    commands.present(drawable, PresentPacingSwitch() ? presentHold : 0);
  }

  slot.returnWith(commands);
  commands.commit();
  targets.pendingClears.clear();
  slots.advance();
  frameCommitted = true;
  presentedFrameHolds = drawable != nullptr;
  if (!drawable) return true;
  if (counters) counters->Add(RendererCounters::framesCommitted);
  if (presented) *presented = true;
  return true;
}

// The next frame starts from what this one found: whatever it encoded never runs.
bool MetalRender::Impl::abandonFrame(std::string error) {
  staticCache.InvalidateAll();
  return fail(std::move(error));
}

}  // namespace zadaradud::metal
