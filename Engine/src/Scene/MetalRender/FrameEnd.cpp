#include <algorithm>

#include "Scene/MetalRender/MetalRenderImpl.h"
#include "Scene/Scene.h"
#include "Utils/RendererCounters.h"

namespace zadaradud::metal {
namespace {

// None, 0 x 0, while the layer has no size.
Extent2D DrawableSize(const gpu::Layer& layer) {
  const auto [width, height] = layer.drawableSize();
  if (!(width >= 1 && height >= 1)) return {};
  const auto pixels = [](double side) { return static_cast<std::uint32_t>(std::min(side, double{UINT32_MAX})); };
  return {pixels(width), pixels(height)};
}

void TellHeadroom(Scene& scene, float headroom) {
  if (std::exchange(scene.headroom, headroom) == headroom) return;
  if (const auto material = scene.headroomMaterial.lock())
    material->constants["g_RenderVar0"] = {1, headroom - 1, 0, 0};
}

}  // namespace

bool MetalRender::Impl::present(const Scene& scene, gpu::CommandBuffer& commands, FrameSlots::Taken& slot,
                                bool* presented) {
  const render::PresentationKey key = presentationKey(scene);
  if (!frameDidWork() && presentGate.Matches(key)) {
    shortcuts.keepFrame();
    if (counters) counters->Add(RendererCounters::framesUnchanged);
    return true;
  }

  // Without a drawable the picture is not shown, but what later frames build on is drawn.
  const auto drawable = surface.layer->nextDrawable();
  if (drawable) {
    const gpu::Ref<gpu::Texture> shown = drawable->texture();
    if (!compose(scene, commands, shown, true)) return abandonFrame("the frame could not be composed onto the surface");
    encodePoster(scene, commands, {shown->desc().width, shown->desc().height});
    if (switches.presentFeedback) presentFeedback->Watch(*drawable, counters, host.displayId);
    commands.present(drawable, switches.vsyncPacing ? presentHold : 0);
  }

  slot.returnWith(commands);
  commands.commit();
  if (gpu.device->lost()) return fail("the frame could not be handed to the GPU");
  shortcuts.keepFrame();
  targets.pendingClears.clear();
  slots.advance();
  frameCommitted = true;
  missedTheScreen = !drawable;
  invalidatePresentedFrame();
  if (!drawable) return true;
  if (shortcuts.optimizing()) presentGate.Remember(key);
  if (counters) counters->Add(RendererCounters::framesCommitted);
  if (presented) *presented = true;
  return true;
}

bool MetalRender::Impl::frameDidWork() const {
  const bool videoChanged = switches.videoReuse ? videos.frameChanged() : !videos.empty();
  return work.changedATarget() || videoChanged || !targets.pendingClears.empty();
}

render::PresentationKey MetalRender::Impl::presentationKey(const Scene& scene) const {
  const Extent2D size = DrawableSize(*surface.layer);
  const std::uint32_t width = std::max(size.width, 1u), height = std::max(size.height, 1u);
  return {.layer = surface.layer->id(),
          .width = width,
          .height = height,
          .format = surface.layer->output().format,
          .picture = targets.output() ? targets.output()->id() : 0,
          .window = sizing.window(),
          .composition = PlanComposition(surface, scene, sizing.window(), width, height)};
}

bool MetalRender::Impl::compose(const Scene& scene, gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& target,
                                bool live) {
  Composition plan = PlanComposition(surface, scene, sizing.window(), target->desc().width, target->desc().height);
  plan.live = live;
  std::string error;
  if (presentation.encodeComposition(commands, target, targets.output(), plan, error)) return true;
  return !error.empty() && fail(std::move(error));
}

MetalPosterCapture::Result MetalRender::Impl::encodePoster(const Scene& scene, gpu::CommandBuffer& commands,
                                                           Extent2D size) {
  return poster.encodeIfRequested(commands, size.width, size.height,
                                  scene.hdrOutput ? gpu::Format::BGRA8_sRGB : gpu::Format::BGRA8,
                                  [this, &scene](gpu::CommandBuffer& into, const gpu::Ref<gpu::Texture>& target) {
                                    return compose(scene, into, target, false);
                                  });
}

PosterResult MetalRender::Impl::servicePosterRequest(const Scene& scene) {
  if (!inited || !graphCompiled || !frameCommitted || sizing.resizePending()) return PosterResult::NotReady;
  Extent2D size = DrawableSize(*surface.layer);
  if (size == Extent2D{}) size = {std::max(surface.width, 1u), std::max(surface.height, 1u)};
  const auto commands = gpu.queue->commandBuffer();
  if (!commands) {
    lastError = "a Metal command buffer could not be created";
    return PosterResult::Failed;
  }
  switch (encodePoster(scene, *commands, size)) {
    case MetalPosterCapture::Result::NotWanted:
      return PosterResult::NotWanted;
    case MetalPosterCapture::Result::Encoded:
      commands->commit();
      return PosterResult::Started;
    case MetalPosterCapture::Result::InFlight:
      return PosterResult::Busy;
    case MetalPosterCapture::Result::Failed:
      break;
  }
  lastError = poster.lastError();
  return PosterResult::Failed;
}

// The layer changes later, on the main thread; the host then calls this once more.
void MetalRender::Impl::refreshDisplayOutput(Scene& scene) {
  hdrOutput = scene.hdrOutput;
  if (hdrOutput) {
    if (!displayOutput) {
      displayOutput = std::make_unique<MetalDisplayOutput>(surface.layer, host.displayCharacteristics,
                                                           host.displayChanged, host.displayId);
    }
    displayOutput->Request(scene.extendedDynamicRange && host.hdrAllowed);
    TellHeadroom(scene, displayOutput->Headroom());
  } else {
    displayOutput = nullptr;
  }
  if (const gpu::Format format = surface.layer->output().format; format != gpu::Format::Invalid)
    surface.format = format;
  std::string error;
  if (!presentation.ensurePipeline(surface.format, ChoosePresentTransfer(hdrOutput, surface.format), error))
    fail(std::move(error));
  prepareBackdrop();
  invalidatePresentedFrame();
}

}  // namespace zadaradud::metal
