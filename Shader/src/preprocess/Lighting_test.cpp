#include "preprocess/Lighting.h"

#include <gmock/gmock.h>

namespace xlat::preprocess::lighting {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::string joined(const LightCounts& counts) {
  std::string text;
  for (const std::string& line : lighting_block(counts)) text += line + '\n';
  return text;
}

TEST(Lighting, IsOffOnlyWithoutTheMacroOrWhenItIsZero) {
  MacroTable macros;
  EXPECT_FALSE(lighting_enabled(macros));
  for (const char* on : {"", "1", "yes", "-", "0.0"})
    EXPECT_TRUE((macros.set("LIGHTING", on), lighting_enabled(macros))) << on;
  for (const char* off : {"0", " 00 ", "-0", "+000"})
    EXPECT_FALSE((macros.set("LIGHTING", off), lighting_enabled(macros))) << off;
}

TEST(Lighting, CountsAreBounded) {
  MacroTable macros;
  const std::pair<const char*, const char*> values[] = {{"LIGHTS_POINT", "99999999999999999999999"},
                                                        {"LIGHTS_SPOT", "+2"},
                                                        {"LIGHTS_TUBE", "-2"},
                                                        {"LIGHTS_DIRECTIONAL", "2a"},
                                                        {"LIGHTS_POINT_SHADOW", "7"},
                                                        {"LIGHTS_SHADOW_MAPPING", "1"}};
  for (const auto& [name, value] : values) macros.set(name, value);
  EXPECT_EQ(light_counts(macros), (LightCounts{.point = 15, .spot = 2, .point_shadow = 3, .shadow_mapping = true}));
}

TEST(Lighting, WithoutLightsTheFunctionGivesBlack) {
  EXPECT_THAT(lighting_block({}), ElementsAre(HasSubstr("vec3 PerformLighting_V1(vec3 worldPos,"), "{",
                                              "\tvec3 light = vec3(0.0, 0.0, 0.0);", "\treturn light;", "}"));
}

// With one spot light of each kind, light 0 has shadow and cookie, 1 a cookie, 2 a shadow, 3 neither.
TEST(Lighting, SpotLightsOfEveryKind) {
  LightCounts counts{.spot = 4, .spot_shadow = 1, .spot_cookie = 1, .spot_shadow_cookie = 1, .shadow_mapping = true};
  const auto light = [&](int index) {
    const std::string text = joined(counts);
    const std::size_t start = text.find("g_LSpot_Origin[" + std::to_string(index) + "]");
    return text.substr(start, text.find("\t}", start) - start);
  };
  const auto has = [&](int index) {
    const std::string text = light(index);
    std::string parts;
    if (text.find("float spotCone") != text.npos) parts += "cone ";
    if (text.find("projectedCoords = ") != text.npos) parts += "projection ";
    if (text.find("float shadowFactor") != text.npos) parts += "shadow ";
    if (text.find("vec3 colorCookie") != text.npos) parts += "cookie ";
    return parts;
  };
  EXPECT_THAT(joined(counts), HasSubstr("uniform mat4 g_LFeature_ShadowProjection[3];\n"));
  EXPECT_EQ(has(0), "projection shadow cookie ");
  EXPECT_EQ(has(1), "projection cookie ");
  EXPECT_EQ(has(2), "cone projection shadow ");
  EXPECT_EQ(has(3), "cone ");
  EXPECT_THAT(light(2), HasSubstr("g_LSpot_Color[2].rgb * spotCone, g_LSpot_Color[2].w, g_LSpot_Exponent[2].x, "
                                  "specularTint, baseReflectance, roughness, metallic, shadowFactor);"));

  counts.shadow_mapping = false;
  EXPECT_THAT(joined(counts), HasSubstr("uniform mat4 g_LFeature_ShadowProjection[3];\n"));
  EXPECT_EQ(has(0), "projection cookie ");
  EXPECT_EQ(has(2), "cone ");
}

TEST(Lighting, DirectionalLightsUseThreeProjectionsEachBehindTheSpots) {
  const std::string text =
      joined({.spot = 1, .directional = 3, .spot_shadow = 1, .directional_shadow = 2, .shadow_mapping = true});
  EXPECT_THAT(text, HasSubstr("uniform vec4 g_LFeature_ShadowProjectionTransform[7];"));
  EXPECT_THAT(
      text,
      HasSubstr("projectedCoords3 = CalculateProjectedCoordsCascades(worldPos, g_LFeature_ShadowProjection[3]);"));
  EXPECT_THAT(
      text,
      HasSubstr("uvTransforms = mix(uvTransforms, g_LFeature_ShadowProjectionTransform[6], projectedCoords2.w);"));
  EXPECT_THAT(
      text, HasSubstr("\tlight += ComputePBRLightShadowInfinite(normal, g_LDirectional_Direction[2].xyz, viewVector, "
                      "color, g_LDirectional_Color[2].rgb, specularTint, baseReflectance, roughness, metallic, 1.0);"));
}

}  // namespace
}  // namespace xlat::preprocess::lighting
