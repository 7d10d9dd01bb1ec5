#include "Scene/Parse/Effects/EffectBuffers.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Scene/FitTexture.h"
#include "Scene/Parse/Textures/WeTextureFormat.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

using wpscene::WPEffectFbo;

constexpr int kSmallestSide = 4;

int RoundedSide(double side) {
  if (!std::isfinite(side)) return kSmallestSide;
  return static_cast<int>(
      std::clamp<double>(std::round(side), kSmallestSide, std::numeric_limits<std::int32_t>::max()));
}

Vector2i Scaled(double width, double height, std::uint32_t scale) {
  const double divisor = std::max(scale, 1u);
  return {RoundedSide(width / divisor), RoundedSide(height / divisor)};
}

Vector2i ExtentOf(const WPEffectFbo& buffer, const EffectPlace& place) {
  const int width = place.layerSize.x(), height = place.layerSize.y();
  std::optional<Vector2i> fixed;
  if (!place.fullscreen) fixed = FixedEffectFboExtent(buffer, static_cast<float>(width), static_cast<float>(height));
  return FitTexture(fixed ? *fixed : Scaled(width, height, buffer.scale));
}

// Says all that must be alike for layers to share the buffer.
std::string SharedName(const WPEffectFbo& buffer, const Vector2i& extent, bool passthrough) {
  std::string name = buffer.name.starts_with("_rt_") ? buffer.name : "_rt_" + buffer.name + "_named";
  if (!passthrough)
    name += "_" + std::to_string(extent.x()) + "_" + std::to_string(extent.y()) + "_" + std::to_string(buffer.scale);
  return name + "_shared";
}

TextureFormat FormatOf(const Scene& scene, std::string_view name) {
  if (name == "rgba_backbuffer" || name == "rgb_backbuffer")
    return scene.hdr ? TextureFormat::Rgba16f : TextureFormat::Rgba8;
  const WeTextureFormat* const format = WeFormatOfName(name);
  return format ? format->targetFormat : TextureFormat::Rgba8;
}

Vector4f ClearColour(const WPEffectFbo& buffer) {
  const auto [r, g, b, a] = buffer.clear;
  return {r, g, b, a};
}

SceneRenderTarget Describe(const Scene& scene, const WPEffectFbo& buffer, const Vector2i& extent, bool fullscreen,
                           bool readFirst) {
  const TextureWrap wrap = buffer.repeat ? TextureWrap::Repeat : TextureWrap::Clamp;
  SceneRenderTarget target;
  target.width = extent.x();
  target.height = extent.y();
  target.clearOnFirstUse = !readFirst;
  target.persistent = readFirst;
  target.sample = {wrap, wrap, TextureFilter::Linear, TextureFilter::Linear};
  target.screenBound = target.screenRoot = fullscreen;
  if (fullscreen) target.scale = 1.0 / std::max(buffer.scale, 1u);
  target.format = FormatOf(scene, buffer.format);
  if (buffer.hasClear) target.clearColor = ClearColour(buffer);
  return target;
}

}  // namespace

PingPong::PingPong(std::string_view chainKey)
    : read(PingPongName(kEffectInputPrefix, chainKey)), write(PingPongName(kEffectOutputPrefix, chainKey)) {}

std::string PingPongName(std::string_view prefix, std::string_view key) { return std::string(prefix).append(key); }

std::string EffectBufferName(const std::string& name, std::int32_t layerId, std::size_t position) {
  const std::string suffix = "_" + std::to_string(layerId) + "_" + std::to_string(position);
  return name.starts_with("_rt_") ? name + suffix : "_rt_" + name + suffix + "_named";
}

std::optional<Vector2i> FixedEffectFboExtent(const WPEffectFbo& buffer, float layerWidth, float layerHeight) {
  constexpr auto given = [](std::uint32_t side) { return side >= 1 && side <= 4096; };
  if (!given(buffer.width) && !given(buffer.height) && !given(buffer.fit)) return std::nullopt;
  double width = given(buffer.width) ? buffer.width : layerWidth;
  double height = given(buffer.height) ? buffer.height : layerHeight;
  if (const double longer = std::max(width, height); given(buffer.fit) && width > 0 && height > 0) {
    const double shrink = std::min(longer, static_cast<double>(buffer.fit)) / longer;
    width *= shrink;
    height *= shrink;
  }
  return Scaled(width, height, buffer.scale);
}

bool EffectReadsBeforeWriting(const wpscene::WPImageEffect& effect, std::string_view buffer, std::size_t startPass) {
  if (std::ranges::any_of(effect.commands, [&](const auto& command) { return command.source == buffer; })) return true;
  for (std::size_t i = 0; i < effect.passes.size(); ++i) {
    const wpscene::WPMaterialPass& pass = effect.passes[(startPass + i) % effect.passes.size()];
    if (std::ranges::any_of(pass.bind, [&](const auto& bind) { return bind.name == buffer; })) return true;
    if (pass.target == buffer) return false;
  }
  return false;
}

EffectBuffers MakeEffectBuffers(Scene& scene, const wpscene::WPImageEffect& effect, const EffectPlace& place,
                                const PingPong& pictures) {
  EffectBuffers buffers;
  buffers.targets.emplace("previous", pictures.read);
  for (const WPEffectFbo& buffer : effect.fbos) {
    const Vector2i extent = ExtentOf(buffer, place);
    const bool unique = buffer.unique || place.unique;
    const std::string name = unique ? EffectBufferName(buffer.name, place.layerId, place.position)
                                    : SharedName(buffer, extent, place.passthrough);
    buffers.targets.try_emplace(buffer.name, name);
    buffers.inOrder.push_back(name);

    const bool readFirst = EffectReadsBeforeWriting(effect, buffer.name, 0);
    SceneRenderTarget* const existing = Find(scene.renderTargets, name);
    if (!existing || unique) {
      scene.renderTargets[name] = Describe(scene, buffer, extent, place.fullscreen, readFirst);
      continue;
    }
    if (buffer.hasClear) existing->clearColor = ClearColour(buffer);
    if (readFirst) {
      existing->persistent = true;
      existing->clearOnFirstUse = false;
    }
  }
  return buffers;
}

}  // namespace zadaradud
