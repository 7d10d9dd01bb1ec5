#include "Shader/TranslatorDocuments.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <exception>
#include <string>

namespace zadaradud::shader {
namespace {

using ::testing::ElementsAre;
using ::testing::Pair;

TEST(TranslatorDocuments, MetadataJoinsWhatTheProgramHas) {
  TranslatorShaderOutput output;
  output.info.combos = {{"A", "1"}, {"B", "1"}};
  output.info.radianAliases = {"angle"};
  output.info.defaultTextures = {{0, "old"}};
  ApplyTranslatorShaderMetadataJson(R"({
      "combos":[{"name":"A","value":"2"}],
      "aliases":[{"material":"angle","uniform":"u_A","rad2deg":true},{"material":"angle","uniform":"u_B"},
                 {"material":"turn","uniform":"u_C","rad2deg":true}],
      "default_uniforms":[{"name":"on","value":{"kind":"bool","value":true}},
                          {"name":"speed","value":{"kind":"number","value":0.25}},
                          {"name":"four","value":{"kind":"vec3","value":[1,2,3,4]}},
                          {"name":"text","value":{"kind":"text","value":"a"}}],
      "default_textures":[{"slot":1,"path":"util/white"}],
      "active_texture_slots":[1,4]})",
                                    output);
  const WPShaderInfo& info = output.info;
  EXPECT_THAT(info.combos, ElementsAre(Pair("A", "2"), Pair("B", "1")));
  EXPECT_THAT(info.aliases, ElementsAre(Pair("angle", "u_B"), Pair("turn", "u_C")));
  EXPECT_THAT(info.radianAliases, ElementsAre("turn"));
  EXPECT_THAT(info.defaultUniforms, ElementsAre(Pair("four", ShaderValue{1, 2, 3, 4}), Pair("on", ShaderValue(1.0f)),
                                                Pair("speed", ShaderValue(0.25f)), Pair("text", ShaderValue())));
  EXPECT_THAT(info.defaultTextures, ElementsAre(Pair(0, "old"), Pair(1, "util/white")));
  EXPECT_THAT(output.fragmentInfo.active, ElementsAre(1, 4));
}

TEST(TranslatorDocuments, BadOnesThrowAndChangeNothing) {
  for (const char* document :
       {"", "[1", "7", R"({"combos":[{"name":"A"}]})", R"({"combos":{"name":"A","value":1}})",
        R"({"combos":[{"name":"A","value":"1"}],"default_textures":[{"slot":"1","path":"a"}]})",
        R"({"combos":[{"name":"A","value":"1"}],"default_uniforms":[{"name":"a","value":{"kind":"vec2"}}]})"}) {
    TranslatorShaderOutput output;
    EXPECT_THROW(ApplyTranslatorShaderMetadataJson(document, output), std::exception) << document;
    EXPECT_TRUE(output.info.combos.empty()) << document;
  }
  for (const char* document :
       {"", "{}", R"({"entry_point":""})", R"({"entry_point":"main0","conventions":[]})",
        R"({"entry_point":"main0","bindings":[{"name":"a","set":0,"binding":0,"slot":0}]})",
        R"({"entry_point":"main0","bindings":[{"name":"a","set":0,"binding":0,"slot_kind":"image","slot":0}]})"}) {
    TranslatorShaderMetalStage stage;
    EXPECT_THROW(ApplyTranslatorShaderMetalStageJson(document, "text", ShaderType::Vertex, stage), std::exception)
        << document;
  }
}

}  // namespace
}  // namespace zadaradud::shader
