#include "Scene/MetalRender/Targets/TargetSizing.h"

#include <algorithm>
#include <cmath>

#include "Runtime/Layers/EffectCards.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/MetalRender/Surface/DisplayFraming.h"
#include "Scene/MetalRender/Surface/Upscaling.h"
#include "Scene/MetalRender/Targets/TargetSizes.h"
#include "Scene/MetalRender/Targets/TextureResolutions.h"
#include "Scene/RenderGraph/ClearPass.h"
#include "Scene/RenderGraph/CopyPass.h"
#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/RenderGraph/RenderGraph.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

constexpr std::uint32_t kLongestTexture = 16384;

// Everything that the passes read and write, pictures included.
StringSet ReferencedNames(const Scene& scene, const rg::RenderGraph& graph) {
  StringSet names;
  const auto add = [&](std::string_view name) {
    if (!name.empty()) names.emplace(scene.ResolveRenderTargetName(name));
  };
  add(kOutputTarget);
  for (const std::size_t id : graph.topologicalOrder()) {
    const rg::Pass* const pass = graph.getPass(id);
    if (const auto* draw = dynamic_cast<const rg::DrawPass*>(pass)) {
      add(draw->desc.target);
      for (const std::string& texture : draw->desc.textures) add(texture);
    } else if (const auto* copy = dynamic_cast<const rg::CopyPass*>(pass)) {
      add(copy->desc.source);
      add(copy->desc.destination);
    } else if (const auto* clear = dynamic_cast<const rg::ClearPass*>(pass)) {
      add(clear->desc.target);
    }
  }
  return names;
}

// Such a pass blurs, bends or places what it reads by shares of the whole picture, and looks beside what shows. A scene
// that doesn't clear its picture goes on with the last one.
bool ReadsScenePicture(const Scene& scene, const rg::RenderGraph& graph) {
  if (!scene.clearEnabled) return true;
  const std::string_view picture = scene.ResolveRenderTargetName(kOutputTarget);
  const auto reads = [&](std::string_view name) {
    return !name.empty() && scene.ResolveRenderTargetName(name) == picture;
  };
  return std::ranges::any_of(graph.topologicalOrder(), [&](std::size_t id) {
    const rg::Pass* const pass = graph.getPass(id);
    if (const auto* draw = dynamic_cast<const rg::DrawPass*>(pass))
      return std::ranges::any_of(draw->desc.textures, reads);
    const auto* const copy = dynamic_cast<const rg::CopyPass*>(pass);
    return copy && reads(copy->desc.source);
  });
}

// The effects of a layer that covers the screen know no part of it.
bool DrawsWholeScreenIntoEffects(const Scene& scene, const StringSet& targets) {
  return std::ranges::any_of(targets, [&scene](const std::string& name) {
    const SceneRenderTarget* const target =
        name.starts_with(kEffectInputPrefix) ? Find(scene.renderTargets, name) : nullptr;
    return target && target->screenRoot;
  });
}

}  // namespace

ZadaradudScalingLayout SceneScalingLayout(const SurfaceState& surface, const Scene& scene, std::uint32_t width,
                                          std::uint32_t height) {
  const Extent2D source = render::ResolveSceneSourceExtent(scene, {std::max(width, 1u), std::max(height, 1u)});
  const double scale = surface.contentScale;
  return ComputeZadaradudScalingLayout(surface.scalingMode, source.width, source.height, InPoints(width, scale),
                                       InPoints(height, scale), scale, surface.scalingFactor, surface.framingX,
                                       surface.framingY);
}

render::SceneRasterSurface TargetSizing::rasterSurface() const {
  return {.scale = surface_.contentScale,
          .maxDimension = gpu_.device ? std::min(gpu_.device->maxTextureSide(), kLongestTexture) : kLongestTexture / 2};
}

TargetSizing::Placement TargetSizing::placement(const Scene& scene, double factor) const {
  SurfaceState surface = surface_;
  surface.scalingFactor = factor;
  const PixelRect picture = SceneScalingLayout(surface, scene, surface.width, surface.height).picture;
  const double left = surface.horizontalFlip ? double(surface.width) - picture.x - picture.width : picture.x;
  return {{left, double(picture.width), surface.width}, {double(picture.y), double(picture.height), surface.height}};
}

SurfaceView TargetSizing::surfaceOf(const Scene& scene) const {
  const auto [x, y] = placement(scene, surface_.scalingFactor);
  if (x.limit == 0 || y.limit == 0 || x.extent <= 0 || y.extent <= 0) return {};
  return {.origin = {x.origin / x.limit, y.origin / y.limit},
          .size = {x.extent / x.limit, y.extent / y.limit},
          .mirrored = surface_.horizontalFlip};
}

bool TargetSizing::windowApplies(const Scene& scene) const {
  return framingEnabled_ && !scene.hdr && !scene.followsSurface && scene.resolution == SceneResolution::Screen &&
         surface_.scalingMode != ZadaradudScalingMode::FitOverBackdrop && surface_.scalingFactor >= 1 &&
         !(MetalUpscalingEnabled() && render::ClampedRenderScale(scene) < 1) && surface_.width != 0 &&
         surface_.height != 0;
}

bool TargetSizing::usesDisplayFraming(const Scene& scene) const {
  return scene.hdr && !needsWholePicture_ && !scene.followsSurface && scene.resolution == SceneResolution::Screen &&
         surface_.scalingMode != ZadaradudScalingMode::FitOverBackdrop;
}

void TargetSizing::alignWindow(const Scene& scene, const rg::RenderGraph& graph) {
  const StringSet targets = ReferencedNames(scene, graph);
  needsWholePicture_ = DrawsWholeScreenIntoEffects(scene, targets);
  const bool whole = scene.hdr || needsWholePicture_ || ReadsScenePicture(scene, graph);
  alignment_ = whole ? 0 : render::ScreenBoundWindowAlignment(scene, targets);
  framingEnabled_ = SdrDisplayFramingEnabled();
}

render::SceneRasterWindow TargetSizing::planWindow(const Scene& scene) const {
  if (!windowApplies(scene) || alignment_ == 0) return {};
  bool shrunk = false;
  const Extent2D full = render::ResolveSceneCoverRaster(scene, surfaceSize(), rasterSurface(), &shrunk);
  if (shrunk) return {};
  const Placement unscaled = placement(scene, 1), shown = placement(scene, surface_.scalingFactor);
  render::SceneRasterWindow window =
      render::FitSceneRasterWindow(full, unscaled.x, unscaled.y, alignment_, widened_ || moved());
  const bool fits = window.cropped() && render::PlaceSceneRasterWindow(window, shown.x, shown.y, alignment_);
  return fits ? window : render::SceneRasterWindow{};
}

void TargetSizing::resolve(Scene& scene) {
  window_ = scene.hdr ? render::SceneRasterWindow{} : planWindow(scene);
  resizePending_ = false;
  windowApplied_ = windowApplies(scene);
  scene.framed = scene.hdr ? usesDisplayFraming(scene) : window_.cropped();
  frameScene(scene);

  render::SceneRasterSurface raster = rasterSurface();
  if (window_.cropped()) raster.explicitSize = {window_.width, window_.height};
  const Extent2D surface{std::max(surface_.width, 1u), std::max(surface_.height, 1u)};
  const auto plan = render::detail::PlanScreenBoundSizing(scene, surface, raster);
  for (auto& [name, target] : scene.renderTargets) render::detail::SizeRecord(plan, name, target);

  if (scene.followsSurface) {
    for (const auto& [name, camera] : scene.cameras) {
      if (!camera || !camera->projection.perspective) continue;
      camera->projection.aspect = double(plan.source.width) / plan.source.height;
      camera->Update();
    }
  }
  render::RefreshScreenBoundTextureResolutions(scene);
  render_ = {std::max(plan.size.width, 1u), std::max(plan.size.height, 1u)};
  render::ResolveTargetSizes(scene);
}

double TargetSizing::sceneScale(const Scene& scene) const {
  return render_.width * scene.rasterWindow[0] / render::ResolveSceneSourceExtent(scene, surfaceSize()).width;
}

bool TargetSizing::refreshFraming(Scene& scene) {
  if (!scene.hdr && surface_.width != 0 && surface_.height != 0) followPlacement(scene);
  return frameScene(scene);
}

// Moves the window with the picture, or asks for another one.
void TargetSizing::followPlacement(const Scene& scene) {
  windowApplied_ = windowApplies(scene);
  if (!window_.cropped()) {
    if (planWindow(scene).cropped()) resizePending_ = true;
    return;
  }
  const Placement shown = placement(scene, surface_.scalingFactor);
  if (windowApplied_ && render::PlaceSceneRasterWindow(window_, shown.x, shown.y, alignment_)) return;
  widened_ = widened_ || moved();
  resizePending_ = true;
}

// Tells the scene where its picture's drawn part lies in clip space.
bool TargetSizing::frameScene(Scene& scene) const {
  if (surface_.width == 0 || surface_.height == 0) return false;
  std::array<double, 4> framing{1, 1, 0, 0};
  if (scene.framed && window_.cropped()) {
    const double width = window_.width, height = window_.height;
    framing = {window_.fullWidth / width, window_.fullHeight / height,
               (double(window_.fullWidth) - 2.0 * window_.x) / width - 1,
               1 - (double(window_.fullHeight) - 2.0 * window_.y) / height};
  } else if (scene.framed) {
    const auto [origin, size, mirrored] = surfaceOf(scene);
    framing = {size.x(), size.y(), 2 * origin.x() + size.x() - 1, 1 - 2 * origin.y() - size.y()};
  }
  const bool changed = framing != scene.rasterWindow;
  if (!changed && !(scene.framed && scene.rasterWindowStamp == 0)) return false;
  scene.rasterWindow = framing;
  ++scene.rasterWindowStamp;
  if (scene.runtime) scene.runtime->cards->RefreshPassthroughCardFraming();
  return true;
}

bool TargetSizing::followFramingSwitch(Scene& scene) {
  framingEnabled_ = SdrDisplayFramingEnabled();
  return !scene.hdr && windowApplies(scene) != windowApplied_ && refreshFraming(scene);
}

}  // namespace zadaradud::metal
