#include "Scene/MetalRender/MetalRender.h"

#include <algorithm>
#include <cmath>

#include "Scene/MetalRender/MetalRenderImpl.h"
#include "Scene/Scene.h"
#include "Utils/Log.h"

namespace zadaradud::metal {

bool MetalRender::Impl::fail(std::string text) {
  lastError = std::move(text);
  invalidatePresentedFrame();
  ZLOG_ERROR("metal render: %s", lastError.c_str());
  return false;
}

gpu::Ref<gpu::Layer> MetalRender::Impl::findLayer(const MetalRenderInitInfo& info) {
  auto layer = info.layer ? gpu::layerFrom(info.layer) : nullptr;
  if (!layer) fail(info.layer ? "the wallpaper window has no Metal layer" : "no Metal layer was provided");
  return layer;
}

bool MetalRender::Impl::adoptSurface(const MetalRenderInitInfo& info, gpu::Ref<gpu::Layer> layer) {
  displayOutput = nullptr;
  host = info;
  surface.layer = std::move(layer);
  const gpu::Format format = surface.layer->output().format;
  surface.format = format == gpu::Format::Invalid ? gpu::Format::BGRA8 : format;
  surface.width = info.width;
  surface.height = info.height;
  surface.contentScale = PositiveOr1(info.scale);

  invalidatePresentedFrame();
  std::string error;
  if (!presentation.build(surface.format, error)) return fail(std::move(error));
  prepareBackdrop();
  poster.configure(gpu.device, {host.posterRequested, host.posterReady, host.posterEnded});
  return true;
}

void MetalRender::Impl::releaseSurface() {
  displayOutput = nullptr;
  poster.configure(nullptr, {});
  presentation.releaseSurface();
  surface.layer = nullptr;
  host = {};
  frameCommitted = false;
  invalidatePresentedFrame();
}

void MetalRender::Impl::releaseGraph() {
  compiledScene = nullptr;
  graphCompiled = false;
  frameCommitted = false;
  invalidatePresentedFrame();
  poster.invalidate();
  presentation.releaseUpscaler();
  shortcuts.release();
  draws.release(graph.prepared);
  graph.clear();
  order.release();
  planeDraws.release();
  videos.release();
  textures.release();
  targets.release();
  videoPath.store(0, std::memory_order_release);
}

void MetalRender::Impl::releaseHeld() {
  targets.releaseHeld();
  textures.releaseHeld();
  draws.releaseHeld();
  videos.closeHeld();
}

void MetalRender::Impl::placementChanged() {
  if (compiledScene && sizing.refreshFraming(*compiledScene)) shortcuts.invalidate();
  invalidatePresentedFrame();
}

void MetalRender::Impl::prepareBackdrop() {
  presentation.prepareBackdrop(surface.scalingMode == ZadaradudScalingMode::FitOverBackdrop, surface.format, hdrOutput);
}

MetalRender::MetalRender(const RendererSwitches& switches) : impl_(std::make_unique<Impl>(switches)) {}
MetalRender::~MetalRender() { impl_->presentFeedback->Detach(); }

bool MetalRender::init(const MetalRenderInitInfo& info) {
  const auto layer = impl_->findLayer(info);
  if (!layer) return false;
  if (!layer->device()) layer->setDevice(gpu::systemDevice());
  auto device = layer->device();
  if (!device) return impl_->fail("this machine has no Metal device");
  auto queue = device->makeQueue();
  if (!queue) return impl_->fail("a Metal command queue could not be created");
  impl_->gpu = {std::move(device), std::move(queue)};
  layer->setFramebufferOnly(true);
  if (!impl_->adoptSurface(info, layer)) return false;
  impl_->inited = true;
  impl_->lastError.clear();
  return true;
}

bool MetalRender::inited() const { return impl_->inited; }

bool MetalRender::deviceLost() const { return impl_->gpu.device && impl_->gpu.device->lost(); }

bool MetalRender::releaseSurface() {
  impl_->releaseSurface();
  impl_->shortcuts.invalidate();
  impl_->inited = false;
  return true;
}

bool MetalRender::resetSurface(const MetalRenderInitInfo& info) {
  const auto layer = impl_->findLayer(info);
  if (!layer) return false;
  if (!impl_->gpu.device) return impl_->fail("the native renderer is not initialised");
  if (!layer->device()) layer->setDevice(impl_->gpu.device);
  if (!impl_->adoptSurface(info, layer)) return false;
  impl_->shortcuts.invalidate();
  impl_->inited = true;
  return true;
}

void MetalRender::destroy() {
  // The queue works in order, so whatever was committed is done when an empty buffer is.
  if (impl_->gpu.queue) {
    if (const auto last = impl_->gpu.queue->commandBuffer()) {
      last->commit();
      last->wait();
    }
  }
  impl_->releaseGraph();
  impl_->releaseHeld();
  impl_->releaseSurface();
  impl_->presentation.releaseAll();
  impl_->presentFeedback->Detach();
  impl_->videos.configure(nullptr);
  impl_->gpu = {};
  impl_->inited = false;
}

bool MetalRender::clearLastRenderGraph() {
  impl_->videos.closeHeld();
  impl_->targets.releaseHeld();
  impl_->draws.releaseHeld();
  impl_->releaseGraph();
  return true;
}

bool MetalRender::clearLastRenderGraphForRebuild() {
  impl_->shortcuts.holdTargetsForRebuild();
  impl_->draws.holdForRebuild(impl_->graph);
  impl_->videos.hold();
  impl_->releaseGraph();
  return true;
}

bool MetalRender::compileRenderGraph(Scene& scene, rg::RenderGraph& graph) {
  if (impl_->inited) return impl_->compile(scene, graph);
  impl_->releaseHeld();
  return impl_->fail("the native renderer is not initialised");
}

bool MetalRender::drawFrame(Scene& scene, bool* presented) { return impl_->drawFrame(scene, presented); }

PosterResult MetalRender::ServicePosterRequest(Scene& scene) { return impl_->servicePosterRequest(scene); }

bool MetalRender::ResizeRenderTargets(Scene& scene) {
  return impl_->resizeTargets(scene) && !Impl::bloomFollowedSize(scene);
}

bool MetalRender::ApplyRenderScale(Scene& scene, rg::RenderGraph& graph, double scale, SceneResolution resolution) {
  if (!std::isfinite(scale) || scale <= 0) return true;
  scale = std::clamp(scale, 0.25, 1.0);
  const bool sameScale = scene.renderScale == scale, sameResolution = scene.resolution == resolution;
  scene.renderScale = scale;
  scene.resolution = resolution;
  // A scene that follows the surface is drawn at its size anyway.
  if (sameScale && (sameResolution || scene.followsSurface)) return true;
  impl_->videos.hold();
  return compileRenderGraph(scene, graph);
}

void MetalRender::RefreshDisplayOutput(Scene& scene) {
  if (impl_->inited) impl_->refreshDisplayOutput(scene);
}

void MetalRender::UpdateCameraFillMode(Scene& scene, FillMode mode) {
  render::ApplyCameraFillMode(scene, mode, impl_->surface.width, impl_->surface.height);
  impl_->invalidatePresentedFrame();
}

bool MetalRender::SetZadaradudScalingMode(ZadaradudScalingMode mode) {
  impl_->surface.scalingMode = mode;
  impl_->prepareBackdrop();
  const Scene* scene = impl_->graphCompiled ? impl_->compiledScene : nullptr;
  if (scene && scene->hdr && scene->framed != impl_->sizing.usesDisplayFraming(*scene)) {
    impl_->invalidatePresentedFrame();
    return true;
  }
  impl_->placementChanged();
  return false;
}

void MetalRender::SetZadaradudScalingFactor(double factor) {
  impl_->surface.scalingFactor = PositiveOr1(factor);
  impl_->placementChanged();
}

void MetalRender::SetZadaradudFraming(const ZadaradudFraming& framing) {
  impl_->surface.framingX = FramingOrMiddle(framing.panX);
  impl_->surface.framingY = FramingOrMiddle(framing.panY);
  impl_->placementChanged();
}

void MetalRender::SetZadaradudHorizontalFlip(bool flip) {
  impl_->surface.horizontalFlip = flip;
  impl_->placementChanged();
}

void MetalRender::SetPipelineArchivePath(std::string folder) { impl_->draws.setPipelineArchive(std::move(folder)); }

void MetalRender::SetDisplayId(std::uint32_t displayId) {
  impl_->host.displayId = displayId;
  if (impl_->displayOutput) impl_->displayOutput->SetDisplayId(displayId);
}

void MetalRender::SetPresentHold(std::int64_t nanoseconds) {
  impl_->presentHold = static_cast<double>(std::max<std::int64_t>(nanoseconds, 0)) / 1e9;
}

void MetalRender::InvalidatePresentedFrame() { impl_->invalidatePresentedFrame(); }

void MetalRender::SetVideoPlaybackPaused(bool paused) { impl_->videos.setPaused(paused); }

void MetalRender::SetVideoPlaybackRate(float rate) { impl_->videos.setRate(rate); }

void MetalRender::SetCounters(RendererCounters* counters) {
  impl_->presentFeedback->Detach();
  impl_->counters = counters;
  impl_->videos.setCounters(counters);
}

std::uint8_t MetalRender::VideoPath() const { return impl_->videoPath.load(std::memory_order_acquire); }

std::uint32_t MetalRender::ShaderUpdateDemandReasons() const {
  return impl_->shortcuts.demandReasons() | (impl_->videos.advancesOnItsOwn() ? shader_input::kVideo : 0);
}

bool MetalRender::MissedTheScreen() const { return impl_->missedTheScreen || deviceLost(); }

std::uint32_t MetalRender::FramesUntilSettled() const { return impl_->graph.framesUntilSettled; }

SurfaceView MetalRender::SurfaceOf(const Scene& scene) const { return impl_->sizing.surfaceOf(scene); }

const std::string& MetalRender::lastError() const { return impl_->lastError; }

const FrameWork& MetalRender::LastFrameWork() const { return impl_->work; }

std::size_t MetalRender::TargetTextureCount() const { return impl_->targets.textureCount(); }

std::uint32_t MetalRender::SelectSampleCountForDevice(std::uint32_t requested) {
  if (requested < 2) return 1;
  const auto device = gpu::systemDevice();
  return device ? SelectSceneSampleCount(requested, SupportedSampleCounts(*device)) : 1;
}

}  // namespace zadaradud::metal
