#include "Scene/Parse/Effects/EffectBuffers.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Scene/FitTexture.h"
#include "Scene/Parse/ParseContext.h"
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

TextureFormat FormatOf(const Scene& scene, std::string_view name) {
  if (name == "rgba_backbuffer" || name == "rgb_backbuffer")
    return scene.hdr ? TextureFormat::Rgba16f : TextureFormat::Rgba8;
  const WeTextureFormat* const format = WeFormatOfName(name);
  return format ? format->targetFormat : TextureFormat::Rgba8;
}

// Says all that must be alike for one effect to read what another has drawn.
std::string SharedName(const WPEffectFbo& buffer, const Vector2i& extent, TextureFormat format) {
  std::string name = buffer.name.starts_with("_rt_") ? buffer.name : "_rt_" + buffer.name + "_named";
  for (const auto number : {extent.x(), extent.y(), static_cast<int>(buffer.scale), static_cast<int>(format)})
    name += "_" + std::to_string(number);
  return name + (buffer.repeat ? "_repeat_shared" : "_shared");
}

bool Writes(const wpscene::WPImageEffect& effect, std::string_view buffer) {
  return std::ranges::any_of(effect.passes, [&](const auto& pass) { return pass.target == buffer; }) ||
         std::ranges::any_of(effect.commands, [&](const auto& command) {
           return command.target == buffer || (command.command == "swap" && command.source == buffer);
         });
}

// An effect that only reads a buffer gets the one that another effect drew into last. Apart from that, each has its
// own: pictures stay apart, and those that stand still need not be drawn again. The renderer lets the others take turns
// in one texture.
std::string TargetName(ParseContext& ctx, const wpscene::WPImageEffect& effect, const WPEffectFbo& buffer,
                       const Vector2i& extent, const EffectPlace& place) {
  std::string own = EffectBufferName(buffer.name, place.layerId, place.position);
  if (buffer.unique || place.unique) return own;
  while (ctx.scene->renderTargets.contains(own)) own += "_again";  // layers may have one id
  const std::string shared = SharedName(buffer, extent, FormatOf(*ctx.scene, buffer.format));
  std::string& last = ctx.lastEffectBuffers[shared];
  if (!Writes(effect, buffer.name)) return last.empty() ? last = shared : last;
  return last == shared ? last : last = own;
}

Vector4f ClearColour(const WPEffectFbo& buffer) {
  const auto [r, g, b, a] = buffer.clear;
  return {r, g, b, a};
}

// The render graph knows which buffers remember the last frame, and have it kept.
SceneRenderTarget Describe(const Scene& scene, const WPEffectFbo& buffer, const Vector2i& extent, bool fullscreen) {
  const TextureWrap wrap = buffer.repeat ? TextureWrap::Repeat : TextureWrap::Clamp;
  SceneRenderTarget target;
  target.width = extent.x();
  target.height = extent.y();
  target.clearOnFirstUse = true;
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

EffectBuffers MakeEffectBuffers(ParseContext& ctx, const wpscene::WPImageEffect& effect, const EffectPlace& place,
                                const PingPong& pictures) {
  Scene& scene = *ctx.scene;
  EffectBuffers buffers;
  buffers.targets.emplace("previous", pictures.read);
  for (const WPEffectFbo& buffer : effect.fbos) {
    const Vector2i extent = ExtentOf(buffer, place);
    const std::string name = TargetName(ctx, effect, buffer, extent, place);
    buffers.targets.try_emplace(buffer.name, name);
    buffers.inOrder.push_back(name);

    SceneRenderTarget* const existing = Find(scene.renderTargets, name);
    if (!existing || buffer.unique || place.unique) {
      scene.renderTargets[name] = Describe(scene, buffer, extent, place.fullscreen);
    } else if (buffer.hasClear) {
      existing->clearColor = ClearColour(buffer);
    }
  }
  return buffers;
}

}  // namespace zadaradud
