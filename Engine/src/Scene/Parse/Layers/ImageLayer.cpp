#include "Scene/Parse/Layers/ImageLayer.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <utility>

#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Effects/UserEffectVisibility.h"
#include "Scene/Parse/Effects/UtilityEffects.h"
#include "Scene/Parse/Layers/PlanEntries.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/Parse/Materials/UserTextures.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

using wpscene::WPImageEffect;
using wpscene::WPImageObject;

// Objects without a picture file are drawn as a plain white texture in their colour. When the user chose a picture for
// it, that must not be tinted.
void KeepChosenPictureUntinted(ParseContext& ctx, WPImageObject& object) {
  const wpscene::WPMaterial& material = object.material;
  if (object.systemTextureOnWhite || !ctx.scene->runtime || material.usertextures.empty()) return;
  if (UserTexturePropertyName(material.usertextures[0]).empty()) return;
  const std::string own = material.textures.empty() ? std::string() : material.textures[0];
  if (!own.empty() && own != "util/white") return;

  std::vector<std::string> chosen{own};
  ApplySystemUserTextures(chosen, {material.usertextures[0]}, &ctx.scene->runtime->properties->projectProperties(),
                          nullptr);
  if (chosen[0].empty() || chosen[0] == own) return;
  if (!NamesRenderTarget(chosen[0])) {
    const ImageHeader& header = TextureHeaderOf(ctx, chosen[0]);
    if (header.textureWidth <= 0 && header.imageWidth <= 0 && !header.isClip) return;
  }
  object.color = {1, 1, 1};
  object.systemTextureOnWhite = true;
}

// Scripts may show an effect later that is hidden now.
bool MayEverShow(const ParseContext& ctx, const WPImageEffect& effect) {
  if (effect.materials.empty()) return false;
  return effect.visible || effect.visibleScripted || ctx.getEffectUsed;
}

bool MentionsCursor(const std::string& script) { return script.find("cursor") != std::string::npos; }

bool SettingHandlesCursor(const nlohmann::json& setting) {
  std::string script;
  return setting.is_object() && wpscene::ReadText(setting, "script", script) && MentionsCursor(script);
}

bool MaterialHandlesCursor(const wpscene::WPMaterial& material) {
  return std::ranges::any_of(material.constantshadervalues,
                             [](const auto& constant) { return MentionsCursor(constant.second.script); });
}

bool HandlesCursor(const WPImageObject& object) {
  return SettingHandlesCursor(object.visibleSetting) || SettingHandlesCursor(object.originSetting) ||
         SettingHandlesCursor(object.scaleSetting) || SettingHandlesCursor(object.anglesSetting) ||
         SettingHandlesCursor(object.alphaSetting) || MaterialHandlesCursor(object.material) ||
         std::ranges::any_of(object.effects, [](const WPImageEffect& effect) {
           return std::ranges::any_of(effect.materials, MaterialHandlesCursor);
         });
}

int PixelSide(float side, int canvasSide) {
  const double rounded = std::round(static_cast<double>(side));
  if (!std::isfinite(rounded) || rounded <= 2) return std::max(canvasSide, 4);
  return static_cast<int>(std::min<double>(rounded, std::numeric_limits<std::int32_t>::max()));
}

void MeasureLayer(const ParseContext& ctx, ImageLayer& layer) {
  const WPImageObject& object = layer.object;
  const bool asCanvas = object.fullscreen || (object.autosize && object.projectlayer);
  layer.size = asCanvas ? Vector2f{static_cast<float>(ctx.canvasWidth), static_cast<float>(ctx.canvasHeight)}
                        : Vector2f{object.size[0], object.size[1]};
  layer.pixelSize = object.fullscreen ? Vector2i{std::max(ctx.canvasWidth, 1), std::max(ctx.canvasHeight, 1)}
                                      : LayerPixelSize(ctx, layer.size);
}

void DecideOnChain(ImageLayer& layer) {
  const bool effects = layer.hasEffects(), group = layer.compose && !layer.object.copybackground;
  // A layer that passes on what lies behind it has a picture for others only in its chain. Without effects, it leaves
  // its own place to what is there.
  const bool forOthers = layer.passesOn() && layer.readByOthers;
  layer.compositeOnly = forOthers && !effects && !group;
  layer.keepsChain = layer.plan.referenced && (group || forOthers || (layer.passesOn() && effects));
  layer.needsChain = effects || group || forOthers;
}

std::string PerspectiveCamera(const ParseContext& ctx, const ImageLayer& layer) {
  if (!layer.object.perspective || layer.object.fullscreen || layer.compose || layer.keepsChain) return {};
  if (ctx.orthographic) return "global_perspective";
  return ctx.scene->FindCamera("global_perspective_layer") ? "global_perspective_layer" : "";
}

// A layer without width or height shows nothing itself, but its effects and other layers may.
void WidenDegenerateLayer(ImageLayer& layer) {
  if (layer.compose || layer.keepsChain || layer.puppet || layer.object.fullscreen) return;
  if (!layer.needsChain && !layer.readByOthers) return;
  if ((layer.size.x() == 0) == (layer.size.y() == 0)) return;
  const std::size_t flat = layer.size.x() == 0 ? 0 : 1;
  layer.size[flat] = static_cast<float>(layer.pixelSize[flat]);
  layer.compositeOnly = true;
}

bool WantsFogComposite(const ParseContext& ctx, const ImageLayer& layer) {
  const bool fog = ctx.scene->fogDistanceEnabled || ctx.scene->fogHeightEnabled;
  return fog && layer.hasEffects() && !layer.keepsChain && !layer.object.fullscreen && !layer.colourBlend &&
         !layer.puppet;
}

}  // namespace

Vector2i LayerPixelSize(const ParseContext& ctx, const Vector2f& size) {
  // In depth, a layer of a few units is measured in metres rather than in pixels.
  constexpr float kFewUnits = 32;
  const float longest = std::max(size.x(), size.y());
  const bool inMetres = !ctx.orthographic && longest > 0 && longest <= kFewUnits;
  const Vector2f pixels = inMetres ? size * (static_cast<float>(ctx.canvasHeight) / longest) : size;
  return {PixelSide(pixels.x(), ctx.canvasWidth), PixelSide(pixels.y(), ctx.canvasHeight)};
}

Vector2f LayerPictureArea(const ParseContext& ctx, const Vector2f& size) {
  const Vector2f pixels = LayerPixelSize(ctx, size).Cast<float>(), quad = QuadHalfExtents(size) * 2.0f;
  return {quad.x() > 0 ? quad.x() : pixels.x(), quad.y() > 0 ? quad.y() : pixels.y()};
}

bool DescribeImageLayer(ParseContext& ctx, ImageLayer& layer) {
  WPImageObject& object = layer.object;
  if (!object.FromJson(layer.json, *ctx.vfs)) return false;
  if (object.id == 0) object.id = layer.plan.id;
  if (object.colorBlendMode == kAdditiveBlending) object.material.blending = "additive";
  KeepChosenPictureUntinted(ctx, object);
  layer.compose = IsComposeLayer(layer.json);
  layer.readByOthers = ctx.IsReadByOthers(layer.plan.id);
  layer.handlesCursor = HandlesCursor(object);
  MeasureLayer(ctx, layer);

  ResolveUserEffectVisibility(ctx, object.effects, layer.plan.name);
  std::erase_if(object.effects, [&ctx](const WPImageEffect& effect) { return !MayEverShow(ctx, effect); });
  if (layer.blendsColours()) {
    layer.colourBlend = MakeColorBlendEffect(*ctx.vfs, object.colorBlendMode);
    if (!layer.colourBlend) return false;
  }
  DecideOnChain(layer);
  LoadImagePuppet(ctx, layer);
  layer.perspectiveCamera = PerspectiveCamera(ctx, layer);
  WidenDegenerateLayer(layer);
  if (WantsFogComposite(ctx, layer)) layer.fogComposite = MakeFogCompositeEffect(*ctx.vfs);
  return true;
}

}  // namespace zadaradud
