#include "Shader/CompileTranslatorShader.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

#include "Shader/TranslatorRequestJson.h"

namespace zadaradud::shader {
namespace {

using ::testing::HasSubstr;

TranslatorShaderRequest Including() {
  TranslatorShaderRequest request;
  request.shaderName = "test";
  request.stages = {
      {ShaderType::Vertex, "attribute vec3 a_Position;\nvoid main() { gl_Position = vec4(a_Position, 1.0); }\n"},
      {ShaderType::Fragment, "#include \"a.h\"\nvoid main() { gl_FragColor = vec4(0.5, 0.0, 0.0, 1.0); }\n"}};
  return request;
}

TEST(CompileTranslatorShader, ServesIncludes) {
  TranslatorShaderOutput output;
  std::string asked;
  EXPECT_TRUE(CompileTranslatorShaderProgram(Including(), output, [&](std::string_view name) {
    asked = name;
    return "";
  })) << LastTranslatorShaderError();
  EXPECT_EQ(asked, "a.h");
  EXPECT_EQ(output.stages.size(), 2u);
  EXPECT_FALSE(output.stages[1].spirv.empty());

  const ShaderIncludeReader absent[] = {
      {},
      [](std::string_view) { return std::nullopt; },
      [](std::string_view) -> std::optional<std::string> { throw std::runtime_error("no disk"); }};
  for (const auto& reader : absent) {
    EXPECT_FALSE(CompileTranslatorShaderProgram(Including(), output, reader));
    EXPECT_TRUE(output.stages.empty());
    EXPECT_THAT(LastTranslatorShaderError(), HasSubstr("include not found"));
  }
}

// A refusal before or after the translator's work must not be explained by an earlier failure of its own.
TEST(CompileTranslatorShader, EachFailureHasItsOwnReason) {
  TranslatorShaderOutput output;
  EXPECT_FALSE(CompileTranslatorShaderProgram(Including(), output));
  TranslatorShaderRequest request = Including();
  request.stages[0].kind = static_cast<ShaderType>(1);
  EXPECT_FALSE(CompileTranslatorShaderProgram(request, output));
  EXPECT_EQ(LastTranslatorShaderError(), "shader stage kind must be vertex or fragment");
  EXPECT_FALSE(CompileTranslatorShaderProgram(Including(), output));
  EXPECT_THAT(LastTranslatorShaderError(), HasSubstr("include not found"));
}

TEST(TranslatorRequestJson, WritesOptionalMembersOnlyWhenGiven) {
  TranslatorShaderRequest request;
  request.shaderName = "a";
  request.textures = {{.slot = 0, .format = "r8", .videoPlanes = 2}};
  EXPECT_EQ(BuildTranslatorShaderRequestJson(request).dump(),
            R"({"cache_policy":{"mode":"disabled"},"combos":[],"properties":[],"shader_name":"a","stages":[],)"
            R"("target":"metal_msl","textures":[{"components":{"compo1":false,"compo2":false,"compo3":false,)"
            R"("compo4":false},"enabled":false,"format":"r8","present":false,"slot":0}]})");

  request.textures[0].videoPlanes = 1;
  request.textures[0].sampleCount = 4;
  request.cacheEnabled = true;
  request.sceneId = "scene";
  request.properties = {{"speed", "number", 2}};
  request.pointGeometry =
      std::make_shared<const WPPointGeometryShader>(WPPointGeometryShader{"void main() {}", 4, "i"});
  const auto document = BuildTranslatorShaderRequestJson(request);
  EXPECT_EQ(document["textures"][0]["video_planes"], "nv12_biplanar");
  EXPECT_EQ(document["textures"][0]["sample_count"], 4);
  EXPECT_EQ(document["cache_policy"].dump(), R"({"mode":"enabled","scene_id":"scene"})");
  EXPECT_EQ(document["properties"].dump(), R"([{"name":"speed","value":{"kind":"number","value":2}}])");
  EXPECT_EQ(document["point_geometry"].dump(),
            R"({"max_vertices":4,"output_index_attribute":"i","source":"void main() {}"})");
}

}  // namespace
}  // namespace zadaradud::shader
