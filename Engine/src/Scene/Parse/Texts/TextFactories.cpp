#include "Scene/Parse/Texts/TextFactories.h"

#include <nlohmann/json.hpp>
#include <utility>

#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextStyles.h"
#include "Scene/IImageParser.h"
#include "Scene/Parse/Layers/BuildCreatedLayer.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/LazyParseContext.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/Texts/FontFiles.h"
#include "Scene/Parse/Texts/FontMaterials.h"
#include "Scene/Parse/Textures/WeTextureFormat.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

std::shared_ptr<SceneNode> MakeTextLayer(const LazyBuildSource& source, const std::shared_ptr<FontFiles>& fonts,
                                         std::string_view description, std::int32_t id) {
  nlohmann::json object;
  wpscene::ParseBoundedJson(description, object);
  if (object.is_object() && object["text"].is_null()) object["text"] = "";
  const EntryPlan plan{.kind = EntryKind::Text, .mode = EntryMode::Build, .id = id, .name = CreatedTextLayerName(id)};
  return BuildCreatedLayer(source, std::move(object), plan, fonts);
}

// The materials are made before the glyphs that they will draw, so they are told the format that the atlas will have.
void ExpectAtlasFormat(ParseContext& ctx, std::string_view layer, bool distanceField) {
  const std::string name = TextAtlasName(layer);
  const WeTextureFormat& format = *WeFormatOfName(distanceField ? "rgba8888" : "r8");
  ImageHeader& header = ctx.imageHeaders[name] = ctx.scene->imageSource->ParseHeader(name);
  header.formatCode = format.code;
  header.format = format.storage;
}

std::optional<TextMaterialSet> MakeTextMaterials(const LazyBuildSource& source, std::string_view layer,
                                                 const TextMaterialKey& key, const TextStyleUniforms& style) {
  const std::shared_ptr<Scene> scene = source.scene.lock();
  if (!scene) return std::nullopt;
  const LazyShaderParseScope scope(source.inputs->layerIndex);
  ParseContext ctx = MakeLazyParseContext(scene, *source.vfs, *source.inputs);
  ExpectAtlasFormat(ctx, layer, key.distanceField);
  const FontMaterials set = LoadFontMaterials(ctx, layer, key, style);
  if (!set.hasGlyphs() || (key.opaqueBackground && !set.background.material)) return std::nullopt;
  FlushPendingMetalTranslations(*scene);
  return TextMaterialSet{set.glyphs.material, set.colorGlyphs.material, set.background.material};
}

}  // namespace

void InstallTextFactories(SceneRuntimeContext& runtime, const LazyBuildSource& source,
                          std::shared_ptr<FontFiles> fonts) {
  if (!fonts) fonts = std::make_shared<FontFiles>(*source.vfs);
  runtime.textStyles->SetTextFontResolver(
      [fonts](TextFont& state, std::string_view font) { state = fonts->ResolveTextFont(font); });
  runtime.textStyles->SetTextLayerFactory(
      [source, fonts](std::string_view json, std::int32_t id) { return MakeTextLayer(source, fonts, json, id); });
  runtime.textCards->SetTextMaterialFactory(
      [source](std::string_view layer, const TextMaterialKey& key, const TextStyleUniforms& style) {
        return MakeTextMaterials(source, layer, key, style);
      });
}

}  // namespace zadaradud
