#include "Scene/MetalRender/Draws/ShaderReflection.h"

#include <gmock/gmock.h>

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;
using ::testing::StartsWith;

TEST(ShaderReflection, ReadsAProgramOfTheTranslator) {
  MetalShaderReflection reflection;
  ASSERT_TRUE(ParseMetalShaderReflection(R"({"descriptor_bindings":[
      {"name":"g_Texture0","set":0,"binding":1,"descriptor":"sampled_image","stages":["fragment"],"count":1},
      {"name":"g_Texture3","set":0,"binding":2,"descriptor":"sampled_image","stages":["fragment"],"count":1,
       "dimension":"depth_2d"},
      {"name":"g_Shadow","set":0,"binding":3,"descriptor":"sampler","stages":["fragment"],"count":1,"comparison":true}],
    "uniform_blocks":[
      {"name":"Uniforms","set":0,"binding":0,"size":96,"members":[
        {"name":"g_ModelViewProjectionMatrix","offset":0,"size":64,"element_count":16,"array_count":0,"array_stride":0},
        {"name":"g_Weights","offset":64,"size":32,"element_count":1,"array_count":2,"array_stride":16}]},
      {"name":"Later","set":0,"binding":9,"size":4,"members":[{"name":"u_Other","offset":0,"size":4}]}],
    "vertex_inputs":[{"name":"a_Position","location":0,"format":"r32g32b32_sfloat"}],
    "active_texture_slots":[0,3],
    "vertex_position":{"input":"a_Position","matrix":"g_ModelViewProjectionMatrix"},
    "fragment_always_writes":true,
    "read_uniforms":["g_ModelViewProjectionMatrix"],
    "fragment_colour":[[{"uniform":"g_Color4","component":0}],null,[{"uniform":"g_Color4","component":5}],
                       [{"constant_bits":1065353216},{"uniform":"g_Color4","component":3}]]})",
                                         reflection, nullptr));

  ASSERT_EQ(reflection.descriptorBindings.size(), 3u);
  EXPECT_EQ(reflection.descriptorBindings[0].image, MetalDescriptorBinding::Image::D2);
  EXPECT_EQ(reflection.descriptorBindings[1].image, MetalDescriptorBinding::Image::Depth);
  EXPECT_EQ(reflection.descriptorBindings[1].binding, 2u);
  EXPECT_EQ(reflection.descriptorBindings[2].kind, MetalDescriptorBinding::Kind::Sampler);
  EXPECT_TRUE(reflection.descriptorBindings[2].comparison);
  EXPECT_EQ(reflection.vertexInputs.at(0).format, "r32g32b32_sfloat");
  EXPECT_THAT(reflection.activeTextureSlots, ElementsAre(0, 3));

  const MetalUniformMember* const weights = reflection.member("g_Weights");
  ASSERT_NE(weights, nullptr);
  EXPECT_EQ(weights->offset, 64u);
  EXPECT_EQ(weights->arrayCount, 2u);
  EXPECT_EQ(weights->arrayStride, 16u);
  EXPECT_EQ(reflection.member("u_Other"), nullptr) << "only the first block counts";
  EXPECT_TRUE(reflection.readsMember("g_ModelViewProjectionMatrix"));
  EXPECT_FALSE(reflection.readsMember("g_Weights"));

  EXPECT_EQ(reflection.vertexPosition->matrix, "g_ModelViewProjectionMatrix");
  EXPECT_TRUE(reflection.fragmentAlwaysWrites);
  EXPECT_EQ(reflection.fragmentColour[0]->at(0).uniform, "g_Color4");
  EXPECT_FALSE(reflection.fragmentColour[1]);
  EXPECT_FALSE(reflection.fragmentColour[2]) << "there is no fifth component";
  EXPECT_EQ(reflection.fragmentColour[3]->at(0).constantBits, 0x3f800000u);
  EXPECT_EQ(reflection.fragmentColour[3]->at(1).component, 3u);
}

TEST(ShaderReflection, AFindingThatIsNotUnderstoodCountsAsNotFound) {
  MetalShaderReflection reflection;
  ASSERT_TRUE(ParseMetalShaderReflection(
      R"({"uniform_blocks":[{"name":"b","size":4,"members":[{"name":"u","offset":0,"size":4}]}],
          "read_uniforms":["x",1],"vertex_position":{"input":7},"fragment_always_writes":1,"fragment_colour":[[],[],[]]})",
      reflection, nullptr));
  EXPECT_TRUE(reflection.readsMember("u"));
  EXPECT_FALSE(reflection.readsMember("x"));
  EXPECT_FALSE(reflection.vertexPosition);
  EXPECT_FALSE(reflection.fragmentAlwaysWrites);

  ASSERT_TRUE(ParseMetalShaderReflection("{}", reflection, nullptr));
  EXPECT_FALSE(reflection.readsMember("u")) << "nothing is left of the document before";
}

TEST(ShaderReflection, SaysWhyAProgramCannotBeUsed) {
  const struct {
    const char* text;
    const char* error;
  } cases[] = {
      {"", "the shader reported no reflection data"},
      {"{\"a\":", "unreadable shader reflection: "},
      {"[]", "unexpected shader reflection contents: "},
      {R"({"descriptor_bindings":[{"set":1,"descriptor":"sampler","name":"s","binding":0}]})",
       "the shader binds a resource outside descriptor set 0"},
      {R"({"descriptor_bindings":[{"count":0,"descriptor":"sampler","name":"s","binding":0}]})",
       "the shader binds a descriptor array"},
      {R"({"descriptor_bindings":[{"descriptor":"storage_buffer","name":"s","binding":0}]})",
       "the shader binds an unsupported resource kind: storage_buffer"},
      {R"({"descriptor_bindings":[{"descriptor":"sampler","name":"s"}]})", "unexpected shader reflection contents: "},
      {R"({"uniform_blocks":[{"name":"b","size":4,"members":[{"name":5,"offset":0,"size":4}]}]})",
       "unexpected shader reflection contents: "},
      {R"({"active_texture_slots":[1e300]})", "unexpected shader reflection contents: "},
  };
  for (const auto& c : cases) {
    MetalShaderReflection reflection;
    std::string error;
    EXPECT_FALSE(ParseMetalShaderReflection(c.text, reflection, &error)) << c.text;
    EXPECT_THAT(error, StartsWith(c.error));
  }
}

}  // namespace
}  // namespace zadaradud::metal
