#include "Scene/Parse/Materials/MaterialTextures.h"

#include <algorithm>
#include <utility>

#include "Scene/BehindTarget.h"
#include "Scene/IImageParser.h"
#include "Scene/Parse/Materials/LayerTextureRef.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/ParseSession.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

constexpr std::string_view kFullFrameBuffer = "_rt_FullFrameBuffer";  // what documents call the scene's picture

ClassifiedTexture ClassifyTarget(ParseContext& ctx, const std::string& name, std::string_view shader,
                                 bool blendModeCombo) {
  Scene& scene = *ctx.scene;
  const ClassifiedTexture target{name, false, true};
  if (shader == kBehindShader && (name == kFullFrameBuffer || name == kOutputTarget))
    return {std::string(kBehindTarget), false, true};
  if (name == kFullFrameBuffer || name == kBehindTarget) {
    // Image layers name what lies behind them in any case, and read it only when they blend with it.
    if (shader == "genericimage2" && !blendModeCombo) return {};
    return name == kBehindTarget ? target : ClassifiedTexture{std::string(kOutputTarget), false, true};
  }
  if (name == kReflectionTarget) EnsureSceneReflectionTarget(scene, ctx.canvasWidth, ctx.canvasHeight);
  // The light whose cookie it is may not be chosen yet.
  if (name == kLightCookieAlias && scene.shadows.cookiesUsed) return target;
  if (scene.FindRenderTarget(name)) return target;
  if (name != kShadowAtlas)
    ZLOG_ERROR("render target '%s' is not registered, leaving the texture slot unbound", name.c_str());
  return {};
}

}  // namespace

const LayerObjectIndex& LayerIndexOfThisBuild() {
  static const LayerObjectIndex empty;
  return g_parse_layer_index ? *g_parse_layer_index : empty;
}

ClassifiedTexture ClassifyTexture(ParseContext& ctx, const std::string& name, std::string_view shader,
                                  bool blendModeCombo) {
  if (name.empty()) return {};
  const IImageParser* const images = ctx.scene->imageSource.get();
  if (images && images->PublishedRevision(name)) return {name, true, false};

  LayerTextureResolution resolution = ResolveLayerTextureName(name, LayerIndexOfThisBuild(), ctx.vfs);
  if (!resolution.error.empty()) {
    ZLOG_ERROR("texture '%s' cannot be resolved: %s", name.c_str(), resolution.error.c_str());
    return {};
  }
  if (resolution.namesLayer) return {std::move(resolution.name), false, false};
  if (NamesRenderTarget(name)) return ClassifyTarget(ctx, name, shader, blendModeCombo);
  return {name, true, false};
}

const ImageHeader& TextureHeaderOf(ParseContext& ctx, const std::string& name) {
  if (const ImageHeader* known = Find(ctx.imageHeaders, name)) return *known;
  IImageParser* const images = ctx.scene->imageSource.get();
  return ctx.imageHeaders.emplace(name, images ? images->ParseHeader(name) : ImageHeader()).first->second;
}

void RegisterFileTexture(ParseContext& ctx, const std::string& name, const ImageHeader& header) {
  if (ctx.scene->textures.contains(name)) return;
  SceneTexture texture{.name = name,
                       .sample = header.sample,
                       .isClip = header.isClip,
                       .clipPath = header.isClip ? name : std::string(),  // the clip may lie inside a .tex file
                       .spriteAnimated = header.isSpriteSheet && !header.sprite.frames.empty(),
                       .sprite = header.sprite};
  if (header.isSpriteSheet && !texture.spriteAnimated)
    ZLOG_ERROR("texture '%s' has no sprite frames; using it as a static texture", name.c_str());
  ctx.scene->textures.emplace(name, std::move(texture));
}

TextureGeometry TextureGeometryOf(const ImageHeader& header) {
  const Vector2f picture{static_cast<float>(header.imageWidth), static_cast<float>(header.imageHeight)};
  if (!header.levelExceedsImage) return {picture, picture};
  const Vector2f stored{static_cast<float>(header.textureWidth), static_cast<float>(header.textureHeight)};
  TextureGeometry geometry{stored, picture};
  if (stored.x() > 0 && stored.y() > 0 && picture.x() > 0 && picture.y() > 0)
    geometry.scale = {picture.x() / stored.x(), picture.y() / stored.y()};
  return geometry;
}

void EnsureSceneReflectionTarget(Scene& scene, int width, int height) {
  const auto [entry, made] = scene.renderTargets.try_emplace(std::string(kReflectionTarget));
  if (!made) return;
  SceneRenderTarget& target = entry->second;
  target.width = std::max(width, 2);
  target.height = std::max(height, 2);
  target.hasDepth = scene.reflectionContent;
  target.screenBound = target.screenRoot = true;
  target.clearColor = {scene.clearColor.x(), scene.clearColor.y(), scene.clearColor.z(), 1};
}

}  // namespace zadaradud
