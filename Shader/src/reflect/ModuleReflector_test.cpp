#include "reflect/ModuleReflector.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

namespace xlat::reflect {
namespace {

using reflection::Reflection;
using reflection::ReflectionError;
using request::StageKind;
using ::testing::HasSubstr;

const std::string kHeader = "#version 450\nprecision highp float;\n";

Result<Reflection, ReflectionError> reflect(StageKind kind, const std::string& text) {
  language::Compiled compiled = language::compile(kind, kHeader + text);
  if (!compiled.errors.empty()) throw std::runtime_error(compiled.errors.front().message);
  return reflect_module(kind, moduleir::Module(std::move(compiled.spirv), compiled.globals), {});
}

TEST(ModuleReflector, DescribesEveryResourceThatTheStageUses) {
  const auto fragment = reflect(StageKind::Fragment, R"(
#extension GL_EXT_samplerless_texture_functions : enable
layout(set = 0, binding = 3) uniform texture2D g_Texture3;
layout(set = 0, binding = 4) uniform texture2D shadows;
layout(set = 0, binding = 5) uniform texture2DMS many;
layout(set = 0, binding = 6) uniform texture3D volume[4];
layout(set = 0, binding = 7) uniform sampler plain;
layout(set = 0, binding = 8) uniform samplerShadow comparing;
layout(set = 0, binding = 9) uniform texture2D g_Texture40;
layout(std140, set = 0, binding = 0) uniform GlobalUniforms {
  mat4 m; vec3 tint; float fade; mat2x4 turn; mat3 n[2]; vec4 weights[8]; ivec2 steps; vec3 last;
};
layout(location = 0) in vec3 at;
layout(location = 0) out vec4 colour;
void main() {
  colour = texture(sampler2D(g_Texture3, plain), at.xy) * texture(sampler2DShadow(shadows, comparing), at) +
           texelFetch(many, ivec2(0), 1) * tint.x + texture(sampler3D(volume[2], plain), at);
}
)");
  ASSERT_TRUE(fragment.ok()) << fragment.error().message;
  EXPECT_EQ(
      fragment->to_json(),
      R"({"descriptor_bindings":[)"
      R"({"name":"g_Texture3","set":0,"binding":3,"descriptor":"sampled_image","stages":["fragment"],"count":1},)"
      R"({"name":"shadows","set":0,"binding":4,"descriptor":"sampled_image","stages":["fragment"],"count":1,"dimension":"depth_2d"},)"
      R"({"name":"many","set":0,"binding":5,"descriptor":"sampled_image","stages":["fragment"],"count":1,"dimension":"2d_ms"},)"
      R"({"name":"volume","set":0,"binding":6,"descriptor":"sampled_image","stages":["fragment"],"count":4,"dimension":"3d"},)"
      R"({"name":"plain","set":0,"binding":7,"descriptor":"sampler","stages":["fragment"],"count":1},)"
      R"({"name":"comparing","set":0,"binding":8,"descriptor":"sampler","stages":["fragment"],"count":1,"comparison":true},)"
      R"({"name":"GlobalUniforms","set":0,"binding":0,"descriptor":"uniform_buffer","stages":["fragment"],"count":1}],)"
      R"("uniform_blocks":[{"name":"GlobalUniforms","set":0,"binding":0,"size":368,"members":[)"
      R"({"name":"m","offset":0,"size":64,"element_count":16,"array_count":0,"array_stride":0},)"
      R"({"name":"tint","offset":64,"size":12,"element_count":3,"array_count":0,"array_stride":0},)"
      R"({"name":"fade","offset":76,"size":4,"element_count":1,"array_count":0,"array_stride":0},)"
      R"({"name":"turn","offset":80,"size":32,"element_count":8,"array_count":0,"array_stride":0},)"
      R"({"name":"n","offset":112,"size":96,"element_count":9,"array_count":2,"array_stride":48},)"
      R"({"name":"weights","offset":208,"size":128,"element_count":4,"array_count":8,"array_stride":16},)"
      R"({"name":"steps","offset":336,"size":8,"element_count":2,"array_count":0,"array_stride":0},)"
      R"({"name":"last","offset":352,"size":12,"element_count":3,"array_count":0,"array_stride":0}]}],)"
      R"("vertex_inputs":[],"active_texture_slots":[3],"fragment_always_writes":true,"read_uniforms":["tint"]})");
}

TEST(ModuleReflector, VertexInputsKeepTheirAuthorsNamesUnusedOnesIncluded) {
  language::Compiled compiled = language::compile(StageKind::Vertex, kHeader + R"(
layout(location = 0) in vec3 a_Position;
layout(location = 1) in uvec4 _we_in_a_Bones;
layout(location = 2) in float unused;
layout(location = 3) in int count;
void main() { gl_Position = vec4(a_Position, 1.0); }
)");
  const auto names = InputNames::from_pairs({{"_we_in_a_Bones", "a_Bones"}});
  const auto vertex = reflect_module(StageKind::Vertex, {std::move(compiled.spirv), compiled.globals}, names);
  ASSERT_TRUE(vertex.ok());
  EXPECT_THAT(vertex->to_json(),
              HasSubstr(R"("vertex_inputs":[{"name":"a_Position","location":0,"format":"r32g32b32_sfloat"},)"
                        R"({"name":"a_Bones","location":1,"format":"r32g32b32a32_uint"},)"
                        R"({"name":"unused","location":2,"format":"r32_sfloat"},)"
                        R"({"name":"count","location":3,"format":"r32_sint"}],"active_texture_slots":[],)"
                        R"("vertex_position":{"input":"a_Position"},"read_uniforms":[]})"));
}

TEST(ModuleReflector, RefusesWhatTheHostCannotSupply) {
  const std::string sample = "layout(location = 0) out vec4 colour;\nlayout(binding = 1) uniform sampler s;\n";
  const auto sampled = [&](const std::string& name) {
    return "layout(binding = 0) uniform texture2D " + name + ";\n" + sample +
           "void main() { colour = texture(sampler2D(" + name + ", s), vec2(0)); }";
  };
  const struct {
    StageKind kind;
    std::string text;
    const char* message;
  } cases[] = {
      {StageKind::Fragment, sampled("g_Texture03"), "`g_Texture03` is not a canonical g_TextureN binding name"},
      {StageKind::Fragment, sampled("g_Texture40"),
       "texture `g_Texture40` names slot 40, outside shader model limits (slots 0 to 31)"},
      {StageKind::Fragment, sampled("g_Texture300"),
       "texture `g_Texture300` has an invalid slot suffix: the number does not fit a byte"},
      {StageKind::Fragment, "uniform B { float a; };\nlayout(location = 0) out vec4 c;\nvoid main() { c = vec4(a); }",
       "uniform global `B` cannot be reflected as a block: it has no set and binding"},
      {StageKind::Fragment,
       "layout(binding = 2) buffer B { float a; };\nlayout(location = 0) out vec4 c;\nvoid main() { c = vec4(a); }",
       "used resource `B` (set 0, binding 2) has an unsupported descriptor kind: a storage buffer"},
      {StageKind::Fragment,
       "layout(binding = 32) uniform B { float a; };\nlayout(location = 0) out vec4 c;\nvoid main() { c = vec4(a); }",
       "reflected resource metadata is outside shader model limits: resource `B` in set 0 has index 32, above the "
       "highest index 31"},
      {StageKind::Vertex, "layout(location = 0) in mat4 m;\nvoid main() {}",
       "vertex input `m` has type `floatmat4x4`, which no vertex format can carry (32-bit float, signed or unsigned "
       "integer scalars and 2 to 4 component vectors are supported)"},
      {StageKind::Vertex, "layout(location = 31) in vec4 v;\nvoid main() {}",
       "vertex input `v` has location index 31, which is out of range (the highest location is 30)"},
  };
  for (const auto& [kind, text, message] : cases) {
    const auto result = reflect(kind, text);
    ASSERT_FALSE(result.ok()) << text;
    EXPECT_EQ(result.error().message, message);
  }
  EXPECT_TRUE(
      reflect(StageKind::Fragment, "layout(push_constant) uniform P { float a; } unused;\nvoid main() {}").ok());
}

}  // namespace
}  // namespace xlat::reflect
