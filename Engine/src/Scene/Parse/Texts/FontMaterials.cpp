#include "Scene/Parse/Texts/FontMaterials.h"

#include <utility>

#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Scene/Text/TextAtlasImages.h"

namespace zadaradud {
namespace {

constexpr char kSeedVertexSource[] = R"(
uniform mat4 g_ModelViewProjectionMatrix;
uniform mat4 g_EffectModelViewProjectionMatrix;
attribute vec3 a_Position;
attribute vec2 a_TexCoord;
varying vec3 v_ScreenPos;

void main() {
  gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
  vec4 screen = mul(vec4(a_Position, 1.0), g_EffectModelViewProjectionMatrix);
  v_ScreenPos = vec3(screen.x * 0.5 + screen.w * 0.5, screen.w * 0.5 - screen.y * 0.5, screen.w);
}
)";

constexpr char kSeedFragmentSource[] = R"(
uniform sampler2D g_Texture0;
uniform vec3 g_Background;
uniform float g_BackgroundBrightness;
uniform float g_Alpha;
uniform float g_Fill;
varying vec3 v_ScreenPos;

void main() {
  vec3 behind = texSample2D(g_Texture0, v_ScreenPos.xy / v_ScreenPos.z).rgb;
  gl_FragColor = g_Fill > 0.5 ? vec4(g_Background * g_BackgroundBrightness, g_Alpha) : vec4(behind, 0.0);
}
)";

TextMaterial Load(ParseContext& ctx, const wpscene::WPMaterial& record, const MaterialLoadOptions& options = {}) {
  TextMaterial text{std::make_shared<SceneMaterial>()};
  if (!LoadMaterial(ctx, record, *text.material, text.loaded, options)) return {};
  text.material->name = "text";
  return text;
}

}  // namespace

TextMaterial LoadFontMaterial(ParseContext& ctx, const std::string& name, const TextStyleUniforms* style,
                              std::vector<std::string> textures) {
  nlohmann::json document;
  wpscene::WPMaterial record;
  if (!wpscene::ReadAssetJson(*ctx.vfs, "materials/fonts/" + name + ".json", document) || !record.FromJson(document))
    return {};
  if (style && style->outlineOn) record.combos["OUTLINE_ENABLED"] = 1;
  if (style && style->blurOn) record.combos["BLUR_ENABLED"] = 1;
  if (style && style->shadowOn) record.combos["DROP_SHADOW_ENABLED"] = 1;
  record.textures = std::move(textures);

  TextMaterial text = Load(ctx, record);
  if (text.material && style) SetTextStyleConstants(*text.material, *style);
  return text;
}

FontMaterials LoadFontMaterials(ParseContext& ctx, std::string_view layer, const TextMaterialKey& key,
                                const TextStyleUniforms& style) {
  const std::string depth = key.depthTest ? "_depth" : "", suffix = (key.distanceField ? "_msdf" : "") + depth;
  std::vector<std::string> colorTextures{TextColorAtlasName(layer)};
  if (key.distanceField) colorTextures.insert(colorTextures.begin(), TextAtlasName(layer));

  FontMaterials set{LoadFontMaterial(ctx, "basefont" + suffix, &style, {TextAtlasName(layer)})};
  if (set.glyphs.material) set.colorGlyphs = LoadFontMaterial(ctx, "basefontrgba" + suffix, &style, colorTextures);
  if (set.hasGlyphs() && key.opaqueBackground)
    set.background = LoadFontMaterial(ctx, "fontbackground" + depth, nullptr, {});
  return set;
}

TextMaterial LoadSeedMaterial(ParseContext& ctx) {
  wpscene::WPMaterial record;
  record.blending = "disabled";
  record.shader = "text_seed";
  record.textures = {"_rt_FullFrameBuffer"};
  MaterialLoadOptions options;
  options.vertexSource = kSeedVertexSource;
  options.fragmentSource = kSeedFragmentSource;
  return Load(ctx, record, options);
}

}  // namespace zadaradud
