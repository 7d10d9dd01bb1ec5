#include "preprocess/Lighting.h"

#include <algorithm>
#include <initializer_list>

#include "source/Characters.h"

namespace xlat::preprocess::lighting {
namespace {

constexpr unsigned kLightLimit = 15;
constexpr unsigned kFeatureLimit = 3;

bool is_all_of(std::string_view text, std::string_view characters) {
  return !text.empty() && text.find_first_not_of(characters) == text.npos;
}

// Writes the block line by line. `@` in a line stands for the light's index, `$0`, `$1` and `$2` for its projections.
class Writer {
 public:
  explicit Writer(const LightCounts& counts)
      : counts_(counts),
        projected_spots_(counts.spot_shadow + counts.spot_cookie + counts.spot_shadow_cookie),
        projections_(projected_spots_ + 3 * counts.directional_shadow) {}

  std::vector<std::string> write() {
    declarations();
    line(
        "vec3 PerformLighting_V1(vec3 worldPos, vec3 color, vec3 normal, vec3 viewVector, vec3 specularTint, "
        "vec3 baseReflectance, float roughness, float metallic)");
    line("{");
    line("\tvec3 light = vec3(0.0, 0.0, 0.0);");
    for (index_ = 0; index_ < counts_.point; ++index_) point_light();
    for (index_ = 0; index_ < counts_.spot; ++index_) spot_light();
    for (index_ = 0; index_ < counts_.tube; ++index_) tube_light();
    for (index_ = 0; index_ < counts_.directional; ++index_) directional_light();
    line("\treturn light;");
    line("}");
    return std::move(lines_);
  }

 private:
  void line(std::string_view pattern) {
    std::string& text = lines_.emplace_back();
    text.reserve(pattern.size() + 8);
    while (true) {
      const auto mark = std::ranges::find_if(pattern, [](char c) { return c == '@' || c == '$'; });
      text.append(pattern.begin(), mark);
      if (mark == pattern.end()) return;
      const bool is_index = *mark == '@';
      text += std::to_string(is_index ? index_ : projection_ + (mark[1] - '0'));
      pattern = {mark + (is_index ? 1 : 2), pattern.end()};
    }
  }

  void arrays(std::string_view type, std::initializer_list<std::string_view> names, unsigned length) {
    if (length == 0) return;
    for (std::string_view name : names)
      line("uniform " + std::string(type) + ' ' + std::string(name) + '[' + std::to_string(length) + "];");
  }

  void declarations() {
    arrays("vec4", {"g_LPoint_Color", "g_LPoint_Origin"}, counts_.point);
    arrays("vec4", {"g_LSpot_Color", "g_LSpot_Origin", "g_LSpot_Direction", "g_LSpot_Exponent"}, counts_.spot);
    arrays("vec4", {"g_LTube_Color", "g_LTube_OriginA", "g_LTube_OriginB"}, counts_.tube);
    arrays("vec4", {"g_LDirectional_Color", "g_LDirectional_Direction"}, counts_.directional);
    if (counts_.spot_cookie + counts_.spot_shadow_cookie > 0 || counts_.shadow_mapping) {
      arrays("mat4", {"g_LFeature_ShadowProjection"}, projections_);
      arrays("vec4", {"g_LFeature_ShadowProjectionTransform"}, projections_);
    }
    if (counts_.shadow_mapping)
      arrays("vec4", {"g_LFeature_ShadowPointProjection", "g_LFeature_ShadowPointProjectionTransform"},
             counts_.point_shadow);
  }

  void point_light() {
    if (index_ >= counts_.point_shadow || !counts_.shadow_mapping) {
      line(
          "\tlight += ComputePBRLightShadow(normal, g_LPoint_Origin[@].xyz - worldPos, viewVector, color, "
          "g_LPoint_Color[@].rgb, g_LPoint_Color[@].w, g_LPoint_Origin[@].w, specularTint, baseReflectance, roughness, "
          "metallic, 1.0);");
      return;
    }
    line("\t{");
    line("\t\tvec3 lightDelta = g_LPoint_Origin[@].xyz - worldPos;");
    line(
        "\t\tvec4 projectedCoords = CalculateProjectedCoordsPoint(worldPos, g_LPoint_Origin[@].xyz, "
        "g_LFeature_ShadowPointProjection[@], g_LFeature_ShadowPointProjectionTransform[@]);");
    line("\t\tfloat shadowFactor = PerformPointShadowMapping(projectedCoords);");
    line(
        "\t\tlight += ComputePBRLightShadow(normal, lightDelta, viewVector, color, g_LPoint_Color[@].rgb, "
        "g_LPoint_Color[@].w, g_LPoint_Origin[@].w, specularTint, baseReflectance, roughness, metallic, "
        "shadowFactor);");
    line("\t}");
  }

  // Spot lights with shadow and cookie come first, then those with a cookie, with a shadow, and with neither.
  void spot_light() {
    const bool cookie = index_ < counts_.spot_shadow_cookie + counts_.spot_cookie;
    const bool cookie_only = cookie && index_ >= counts_.spot_shadow_cookie;
    const bool shadowed = counts_.shadow_mapping && index_ < projected_spots_ && !cookie_only;
    line("\t{");
    line("\t\tvec3 lightDelta = g_LSpot_Origin[@].xyz - worldPos;");
    if (!cookie)
      line(
          "\t\tfloat spotCone = smoothstep(g_LSpot_Direction[@].w, g_LSpot_Origin[@].w, -dot(normalize(lightDelta), "
          "g_LSpot_Direction[@].xyz));");
    if (cookie || shadowed)
      line("\t\tvec3 projectedCoords = CalculateProjectedCoords(worldPos, g_LFeature_ShadowProjection[@]);");
    if (shadowed)
      line(
          "\t\tfloat shadowFactor = PerformShadowMapping(projectedCoords, "
          "g_LFeature_ShadowProjectionTransform[@]);");
    if (cookie) line("\t\tvec3 colorCookie = texSample2D(COOKIE_SAMPLER, projectedCoords.xy).rgb;");
    line("\t\tlight += ComputePBRLightShadow(normal, lightDelta, viewVector, color, g_LSpot_Color[@].rgb * " +
         std::string(cookie ? "colorCookie" : "spotCone") +
         ", g_LSpot_Color[@].w, g_LSpot_Exponent[@].x, specularTint, baseReflectance, roughness, metallic, " +
         (shadowed ? "shadowFactor" : "1.0") + ");");
    line("\t}");
  }

  void tube_light() {
    line("\t{");
    line("\t\tvec3 lightDelta = PointSegmentDelta(worldPos, g_LTube_OriginA[@].xyz, g_LTube_OriginB[@].xyz);");
    line(
        "\t\tlight += ComputePBRLightShadow(normal, lightDelta, viewVector, color, g_LTube_Color[@].rgb, "
        "g_LTube_Color[@].w, g_LTube_OriginA[@].w, specularTint, baseReflectance, roughness, metallic, 1.0);");
    line("\t}");
  }

  void directional_light() {
    if (index_ >= counts_.directional_shadow || !counts_.shadow_mapping) {
      line(
          "\tlight += ComputePBRLightShadowInfinite(normal, g_LDirectional_Direction[@].xyz, viewVector, color, "
          "g_LDirectional_Color[@].rgb, specularTint, baseReflectance, roughness, metallic, 1.0);");
      return;
    }
    projection_ = projected_spots_ + 3 * index_;
    line("\t{");
    for (int cascade = 0; cascade < 3; ++cascade)
      line("\t\tvec4 projectedCoords" + std::to_string(cascade + 1) +
           " = CalculateProjectedCoordsCascades(worldPos, g_LFeature_ShadowProjection[$" + std::to_string(cascade) +
           "]);");
    line("\t\tprojectedCoords1.xyz = mix(projectedCoords1.xyz, projectedCoords2.xyz, projectedCoords1.w);");
    line("\t\tprojectedCoords1.xyz = mix(projectedCoords1.xyz, projectedCoords3.xyz, projectedCoords2.w);");
    line(
        "\t\tvec4 uvTransforms = mix(g_LFeature_ShadowProjectionTransform[$0], "
        "g_LFeature_ShadowProjectionTransform[$1], projectedCoords1.w);");
    line("\t\tuvTransforms = mix(uvTransforms, g_LFeature_ShadowProjectionTransform[$2], projectedCoords2.w);");
    line(
        "\t\tfloat shadowFactor = max(projectedCoords3.w, PerformShadowMapping(projectedCoords1.xyz, "
        "uvTransforms));");
    line(
        "\t\tlight += ComputePBRLightShadowInfinite(normal, g_LDirectional_Direction[@].xyz, viewVector, color, "
        "g_LDirectional_Color[@].rgb, specularTint, baseReflectance, roughness, metallic, shadowFactor);");
    line("\t}");
  }

  const LightCounts& counts_;
  unsigned projected_spots_;
  unsigned projections_;
  unsigned index_ = 0;
  unsigned projection_ = 0;
  std::vector<std::string> lines_;
};

}  // namespace

bool lighting_enabled(const MacroTable& macros) {
  const std::string* value = macros.value("LIGHTING");
  if (!value) return false;
  std::string_view text = characters::trim(*value);
  if (text.starts_with('+') || text.starts_with('-')) text.remove_prefix(1);
  return !is_all_of(text, "0");
}

unsigned count_of(const MacroTable& macros, std::string_view name) {
  const std::string* value = macros.value(name);
  if (!value) return 0;
  std::string_view text = characters::trim(*value);
  if (text.starts_with('+')) text.remove_prefix(1);
  if (!is_all_of(text, "0123456789")) return 0;
  unsigned count = 0;
  for (char digit : text) count = std::min(kLightLimit, count * 10 + (digit - '0'));
  return count;
}

LightCounts light_counts(const MacroTable& macros) {
  const auto lights = [&](std::string_view name) { return count_of(macros, name); };
  const auto features = [&](std::string_view name) { return std::min(kFeatureLimit, count_of(macros, name)); };
  return {.point = lights("LIGHTS_POINT"),
          .spot = lights("LIGHTS_SPOT"),
          .tube = lights("LIGHTS_TUBE"),
          .directional = lights("LIGHTS_DIRECTIONAL"),
          .point_shadow = features("LIGHTS_POINT_SHADOW"),
          .spot_shadow = features("LIGHTS_SPOT_SHADOW"),
          .spot_cookie = features("LIGHTS_SPOT_COOKIE"),
          .spot_shadow_cookie = features("LIGHTS_SPOT_SHADOW_COOKIE"),
          .directional_shadow = features("LIGHTS_DIRECTIONAL_SHADOW"),
          .shadow_mapping = lights("LIGHTS_SHADOW_MAPPING") != 0};
}

std::vector<std::string> lighting_block(const LightCounts& counts) { return Writer(counts).write(); }

}  // namespace xlat::preprocess::lighting
