#include "documents/ShaderRequest.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

namespace xlat::request {
namespace {

using ::testing::ElementsAre;

const std::string kStages = R"("stages":[{"kind":"fragment","source":"f"},{"kind":"vertex","source":"v"}])";

// A document that is whole but for the members given.
std::string with(const std::string& members) { return R"({"shader_name":"a",)" + kStages + ',' + members + '}'; }

std::string refusal(const std::string& document) {
  const auto request = parse_request(document);
  return request ? "accepted" : request.error().text();
}

TEST(ShaderRequest, BrokenDocumentsAreRefusedByThePlaceOfTheirFirstFault) {
  const std::pair<std::string, std::string> cases[] = {
      {"", "unexpected end of document at byte 0"},
      {R"({"shader_name":"a",})", "expected a string key at byte 19"},
      {R"({"shader_name":"é" 1})", "expected `,` or `}` at byte 20"},
      {"[]", "request: expected an object, found an array"},
      {"{}", "request: missing field `shader_name`"},
      {R"({"shader_name":"a","shader_name":"a"})", "request: duplicate key `shader_name`"},
      {R"({"shader_name":1})", "request.shader_name: expected a string, found a number"},
      {R"({"shader_name":"a","stages":{}})", "request.stages: expected an array, found an object"},
      {R"({"shader_name":"a","stages":[{"kind":"compute"}]})",
       "stages[0].kind: unknown stage kind `compute` (expected `vertex` or `fragment`)"},
      {with(R"("target":"metal")"), "unknown target `metal` (the only accepted target is `metal_msl`)"},
      {with(R"("target":5)"), "target: expected a string, found a number"},
      {with(R"("cache_policy":{},"cache_strategy":{})"),
       "request: duplicate key `cache_policy` (also given as `cache_strategy`)"},
      {with(R"("cache_strategy":{"mode":"enabled"})"), "cache_strategy: mode `enabled` requires a `scene_id`"},
      {with(R"("cache_policy":{"mode":"on"})"),
       "cache_policy.mode: unknown cache mode `on` (expected `disabled` or `enabled`)"},
      {with(R"("combos":[{"name":"A","value":1}])"), "combos[0].value: expected a string, found a number"},
      {with(R"("textures":[{"slot":300}])"), "textures[0].slot: `300` does not fit in a byte (0 to 255)"},
      {with(R"("textures":[{"slot":3.0}])"), "textures[0].slot: `3.0` does not fit in a byte (0 to 255)"},
      {with(R"("textures":[{"slot":3}])"), "textures[0]: missing field `enabled`"},
      {with(R"("textures":[{"slot":1,"enabled":true},{"slot":2,"enabled":true,"format":"RG8"}])"),
       "textures[1].format: unknown texture format `RG8` (expected `unknown`, `r8`, `rg8` or `rgba8`)"},
      {with(R"("textures":[{"slot":1,"enabled":true,"components":{"compo2":null}}])"),
       "textures[0].components.compo2: expected a boolean, found null"},
      {with(R"("textures":[{"slot":1,"enabled":true,"sample_count":4294967296}])"),
       "textures[0].sample_count: expected an unsigned 32-bit integer"},
      {with(R"("properties":[{"name":"p","value":{"kind":"vec3","value":[1,2]}}])"),
       "properties[0].value.value: expected 3 numbers, found 2"},
      {with(R"("properties":[{"name":"p","value":{"kind":"vec2","value":[1,1e999]}}])"),
       "properties[0].value.value[1]: number `1e999` is out of range"},
      {with(R"("properties":[{"name":"p","value":{"kind":"colour"}}])"),
       "properties[0].value.kind: unknown property kind `colour`"},
      {with(R"("point_geometry":{"max_vertices":2.5})"), "point_geometry.max_vertices must be an unsigned integer"},
  };
  for (const auto& [document, reason] : cases)
    EXPECT_EQ(refusal(document), "json request parse failed: " + reason) << document;
  EXPECT_EQ(refusal("{\"\xED\xA0\x80\""), "request is not valid UTF-8 (valid up to byte 2)");
}

TEST(ShaderRequest, FieldsAreCheckedAgainstEachOther) {
  const auto texture = [](const char* members) {
    return with(R"("textures":[{"enabled":true,)" + std::string(members) + "}]");
  };
  const auto geometry = [](const char* count, const char* attribute, const char* source) {
    return with(std::string(R"("point_geometry":{"max_vertices":)") + count + R"(,"output_index_attribute":")" +
                attribute + R"(","source":")" + source + "\"}");
  };
  const std::string bad_geometry = "point geometry needs source and a non-reserved output-index attribute";
  const std::pair<std::string, std::string> cases[] = {
      {R"({"shader_name":"","stages":[]})", "shader name is empty"},
      {R"({"shader_name":"a\u0000","stages":[]})", "shader name contains a NUL character"},
      {R"({"shader_name":"a","stages":[]})", "missing vertex stage; missing fragment stage"},
      {R"({"shader_name":"a","stages":[{"kind":"vertex","source":""},{"kind":"vertex","source":""}]})",
       "duplicate vertex stage; missing fragment stage"},
      {with(R"("combos":[{"name":"Blur","value":""},{"name":"BLUR","value":""}])"),
       "duplicate combo name `blur` (given as `Blur` and `BLUR`)"},
      {with(R"("combos":[{"name":"","value":""}])"), "combo name is empty"},
      {texture(R"("slot":32)"), "texture slot 32 is out of range (0 to 31)"},
      {texture(R"("slot":3},{"enabled":false,"slot":3)"), "duplicate texture slot 3"},
      {texture(R"("slot":3,"sample_count":3)"), "texture slot 3 has sample count 3, expected 1, 2, 4 or 8"},
      {with(R"("properties":[{"name":"p","value":{"kind":"none"}}])"), "property `p` has no value"},
      {geometry("1025", "a_Index", "x"), "point geometry max_vertices must be in 1..=1024"},
      {geometry("4", "gl_Index", "x"), bad_geometry},
      {geometry("4", "a_Index", " \\n"), bad_geometry},
  };
  for (const auto& [document, reason] : cases)
    EXPECT_EQ(refusal(document), "invalid shader request: " + reason) << document;
}

TEST(ShaderRequest, EverythingIsRead) {
  const auto request = parse_request(R"({"shader_name":"effects\\blur","target":"metal_msl",)" + kStages + R"(,
    "unknown":1,"unknown":2,
    "cache_policy":{"mode":"enabled","scene_id":""},
    "combos":[{"name":"A","value":"x"}],
    "textures":[{"slot":4,"enabled":true,"format":"rg8","components":{"compo3":true},"video_planes":"nv12_biplanar"},
                {"slot":2,"enabled":false,"present":false,"sample_count":1}],
    "properties":[{"name":"p","value":{"kind":"vec2","value":[1,-2.5]}},{"name":"q","value":{"kind":"bool","value":true}}],
    "point_geometry":{"max_vertices":4,"output_index_attribute":"a_Index","source":"g"}})");
  ASSERT_TRUE(request) << request.error().text();
  EXPECT_EQ(request->shader_name, "effects/blur");
  EXPECT_EQ(request->stage(StageKind::Vertex).source, "v");
  EXPECT_EQ(request->cached_for_scene, "");
  EXPECT_EQ(request->combos[0].value, "x");
  EXPECT_EQ(request->textures[0].format, TextureFormat::Rg8);
  EXPECT_THAT(request->textures[0].components, ElementsAre(false, false, true, false));
  EXPECT_TRUE(request->textures[0].present);
  EXPECT_FALSE(request->textures[1].present);
  EXPECT_THAT(request->planar_slots(), ElementsAre(4));
  EXPECT_THAT(request->single_sample_slots(), ElementsAre(2));
  EXPECT_EQ(request->properties[0].value, (PropertyValue(std::array<double, 2>{1, -2.5})));
  EXPECT_EQ(request->properties[1].value, PropertyValue(true));
  EXPECT_EQ(request->point_geometry->max_vertices, 4u);
}

}  // namespace
}  // namespace xlat::request
