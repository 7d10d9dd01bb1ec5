#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <span>
#include <string>
#include <string_view>

#include "dialect/TestStage.h"

namespace xlat::dialect {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Not;

constexpr std::string_view kGlobals = R"(
uniform sampler2D g_Texture0;
uniform sampler3D g_Volume;
uniform samplerCube g_Cube;
uniform sampler2DArray g_Layers;
uniform sampler2DComparison g_Shadow;
uniform mat4 M;
uniform mat3 N;
varying vec2 v2;
varying vec3 v3;
varying vec4 v4;
varying float f;
uniform int i;
uniform uint u;
uniform int3 i3;
uniform uint3 u3;
)";

struct Row {
  std::string_view type;  // that the shader gives to the call's value
  std::string_view call;
  std::string_view glsl;
};

// Each call initialises a variable of the type that it should have, so nothing else is converted.
void expect_all(std::span<const Row> rows, std::string_view functions = "", bool accept_glsl = false) {
  for (const Row& row : rows) {
    const std::string statement = std::string(row.type) + " x = " + std::string(row.call) + ";";
    const Translated result = translate_fragment(
        std::string(kGlobals) + std::string(functions) + "void main() { " + statement + " }", accept_glsl);
    EXPECT_THAT(result.errors, IsEmpty()) << row.call;
    EXPECT_THAT(result.refusals, IsEmpty()) << row.call;
    EXPECT_THAT(result.glsl, HasSubstr(" x = " + std::string(row.glsl) + ";\n")) << row.call;
  }
}

TEST(BuiltinCalls, BecomeGlslThatIsAccepted) {
  const Row rows[] = {
      {"float", "mul(v3, v3)", "dot(v3, v3)"},
      {"vec4", "mul(M, v4)", "v4 * M"},
      {"vec4", "mul(v4, M)", "M * v4"},
      {"mat3", "mul(N, N)", "N * N"},
      {"vec3", "mul(2, v3)", "v3 * 2"},
      {"vec3", "mul(i3, N)", "N * vec3(i3)"},
      {"float", "ddx(f)", "dFdx(f)"},
      {"vec2", "ddy(v2 + 1)", "dFdy(-(v2 + 1))"},
      {"float", "frac(2)", "fract(2.0)"},
      {"float", "rsqrt(f)", "inversesqrt(f)"},
      {"float", "atan2(f, 1)", "atan(f, 1.0)"},
      {"float", "atan(i)", "atan(float(i))"},
      {"vec3", "lerp(v4, v3, 0.5)", "mix(v4.xyz, v3, 0.5)"},
      {"vec3", "lerp(0, v3, f > 1)", "mix(vec3(0.0), v3, float(f > 1.0))"},
      {"float", "log10(100)", "(log2(100.0) * 0.301029995663981)"},
      {"float", "saturate(i)", "clamp(float(i), 0.0, 1.0)"},
      {"vec2", "fmod(v2, 3)", "_zv_fmod(v2, vec2(3.0))"},
      {"vec3", "CAST3(i)", "vec3(i)"},
      {"vec2", "CAST2(f > 1)", "vec2(float(f > 1.0))"},
      {"vec4", "CAST4(0.5)", "vec4(0.5)"},
      {"uint", "CASTU(f) + CASTI(f)", "uint(f) + int(f)"},
      {"float", "CASTF(true)", "float(true)"},
      {"uint4", "CAST4U(v4)", "uvec4(v4)"},
      {"mat3", "CAST3X3(M)", "mat3(M)"},

      {"int", "asint(f)", "floatBitsToInt(f)"},
      {"uint3", "asuint(v3)", "floatBitsToUint(v3)"},
      {"int", "asint(u)", "int(u)"},
      {"float", "asfloat(f)", "f"},
      {"vec3", "asfloat(i3)", "intBitsToFloat(i3)"},
      {"float", "asfloat(u)", "uintBitsToFloat(u)"},
      {"uint3", "countbits(i3)", "uvec3(bitCount(i3))"},
      {"int", "firstbitlow(i)", "findLSB(i)"},
      {"uint", "firstbithigh(u)", "uint(findMSB(u))"},

      {"int", "abs(i)", "abs(i)"},
      {"uint", "abs(u)", "u"},
      {"uint3", "sign(u3)", "uvec3(sign(u3))"},
      {"vec3", "pow(v3, 2)", "pow(v3, vec3(2.0))"},
      {"uint", "min(1, 2u)", "min(1u, 2u)"},
      {"int3", "max(i3, 1)", "max(i3, 1)"},
      {"vec3", "max(0, v3)", "max(vec3(0.0), v3)"},
      {"vec3", "mod(v3, i)", "mod(v3, float(i))"},
      {"vec3", "step(0, v3)", "step(0.0, v3)"},
      {"vec3", "step(v3, f)", "step(v3, vec3(f))"},
      {"vec3", "smoothstep(0, 1, v3)", "smoothstep(0.0, 1.0, v3)"},
      {"vec3", "clamp(v3, 0, 1)", "clamp(v3, 0.0, 1.0)"},
      {"vec3", "clamp(v3, 0.0, v4)", "clamp(v3, vec3(0.0), v4.xyz)"},
      {"int", "clamp(i, 0, 9)", "clamp(i, 0, 9)"},
      {"vec3", "reflect(v3, normalize(v4.xyz))", "reflect(v3, normalize(v4.xyz))"},
      {"vec3", "cross(v3, v3) * distance(v3, v3)", "cross(v3, v3) * distance(v3, v3)"},
      {"float", "dot(v4, v3) + distance(v3, 0)", "dot(v4.xyz, v3) + distance(v3, vec3(0.0))"},
      {"vec3", "cross(v4, v3)", "cross(v4.xyz, v3)"},
      {"vec3", "refract(v3, v3, f)", "refract(v3, v3, f)"},
      {"bool3", "isnan(v3)", "isnan(v3)"},
      {"mat4", "transpose(M)", "transpose(M)"},

      {"vec4", "texSample2D(g_Texture0, v4)", "texture(g_Texture0, v4.xy)"},
      {"vec4", "texSample2D((g_Texture0), v2)", "texture(g_Texture0, v2)"},
      {"vec4", "texSample2D(g_Cube, v4)", "texture(g_Cube, v4.xyz)"},
      {"vec4", "texSample3D(g_Volume, v3)", "texture(g_Volume, v3)"},
      {"vec4", "texSample2DLod(g_Texture0, v2, 0)", "textureLod(g_Texture0, v2, 0.0)"},
      {"vec4", "texLoad2D(g_Texture0, v4, v2)", "texelFetch(g_Texture0, ivec2((v4.xy) * (v2)), 0)"},
      {"vec4", "texSample2DBackBuffer(g_Texture0, v2, v4)", "texture(g_Texture0, v2)"},
      {"float", "texSample2DCompare(g_Shadow, v4, 1)", "textureLod(g_Shadow, vec3(v4.xy, 1.0), 0.0)"},
      {"vec4", "texSample2D(MAKE_SAMPLER2D_ARGUMENT(g_Texture0), v2)", "texture(g_Texture0, v2)"},
      {"vec4", "textureProj(g_Texture0, v3)", "textureProj(g_Texture0, v3)"},
      {"vec4", "textureGather(g_Texture0, v3)", "textureGather(g_Texture0, v3.xy)"},
  };
  expect_all(rows);
}

TEST(BuiltinCalls, GlslsOwnAreConvertedWhereTheyAreAccepted) {
  const Row rows[] = {
      {"vec4", "texture(g_Texture0, v4, 1)", "texture(g_Texture0, v4.xy, 1.0)"},
      {"vec4", "tex2D(g_Texture0, v2, 1)", "texture(g_Texture0, v2, 1.0)"},
      {"vec4", "texture2DLod(g_Texture0, v2, i)", "textureLod(g_Texture0, v2, float(i))"},
      {"float", "texture(g_Shadow, v4)", "texture(g_Shadow, v4.xyz)"},
      {"int3", "textureSize(g_Layers, 0)", "textureSize(g_Layers, 0)"},
      {"float", "fract(i)", "fract(float(i))"},
  };
  expect_all(rows, "", true);
}

TEST(BuiltinCalls, ABackBufferWithSamplesIsReadTexelByTexel) {
  auto parsed = parse_stage(request::StageKind::Fragment, R"(
uniform sampler2DBackBuffer g_Back;
varying vec2 uv;
void main() { gl_FragColor = texSample2DBackBuffer(g_Back, uv, CAST2(640)); })");
  const auto converted = convert_parsed(request::StageKind::Fragment, *std::move(parsed), true, false);
  EXPECT_THAT(converted->glsl, HasSubstr("texelFetch(g_Back, ivec2((uv) * (vec2(640))), 0)"));
  const std::string legal = LegalText::of(request::StageKind::Fragment, converted->module);
  EXPECT_THAT(language::compile(request::StageKind::Fragment, legal).errors, IsEmpty());
}

TEST(BuiltinCalls, WritesThroughModfAreSeen) {
  const Translated result = translate_fragment(R"(
varying vec4 level;
varying float depth;
uniform uint u;
void main() {
  vec3 whole[3];
  int3 counts;
  gl_FragColor = modf(level, level);
  gl_FragColor.xyz = modf(depth * 2, counts) + modf(level.xyz, whole[u]) + modf(1, whole[2]);
})");
  EXPECT_THAT(result.errors, IsEmpty());
  EXPECT_THAT(result.refusals, IsEmpty());
  EXPECT_THAT(result.glsl, HasSubstr("level = _we_in_level;"));
  EXPECT_THAT(result.glsl, Not(HasSubstr("_we_in_depth")));
  EXPECT_THAT(result.glsl, HasSubstr("_zv_modf_0_3_int(vec3(depth * 2), counts)"));
  // The subscript is looked at once, after the input.
  EXPECT_THAT(result.glsl, HasSubstr("(_zv_call_5 = level.xyz, _zv_call_6 = int(u), "
                                     "_zv_modf_0_3_float(_zv_call_5, whole[_zv_call_6]))"));
  EXPECT_THAT(result.glsl, HasSubstr("_zv_modf_0_3_float(vec3(1.0), whole[2])"));
}

TEST(BuiltinCalls, TellWhatTheyRefuse) {
  const auto errors_of = [](std::string_view call) {
    return translate_fragment(std::string(kGlobals) + "void main() { vec4 o; " + std::string(call) + "; }").errors;
  };
  EXPECT_THAT(errors_of("modf(v3, o)"), ElementsAre("modf input and output shapes do not match"));
  EXPECT_THAT(errors_of("modf(v3, unknown)"), ElementsAre("modf requires a scalar, vector or matrix output argument"));
  EXPECT_THAT(errors_of("texSample3D(g_Volume, v2)"),
              ElementsAre("a `sampler3D` is sampled with a 3-component coordinate"));
  EXPECT_THAT(errors_of("fract(f)"), ElementsAre(HasSubstr("the dialect writes `frac`")));
  EXPECT_THAT(errors_of("textureCompare(g_Shadow, v3)"), ElementsAre(HasSubstr("use `texSample2DCompare`")));
}

TEST(BuiltinCalls, HelpersAreWrittenOnceAndOnlyWhereNeeded) {
  const Translated result = translate_fragment(R"(
varying vec3 _zv_v;
void main() { clip(_zv_v); clip(_zv_v - 1); clip(_zv_v.x); clip(unknown(1)); }
vec4 unknown(int i) { return PerformLighting_V1(_zv_v, _zv_v, _zv_v, _zv_v, _zv_v, _zv_v, 1, 0); })");
  EXPECT_THAT(result.errors, IsEmpty());
  std::size_t clips = 0;
  for (std::size_t at = 0; (at = result.glsl.find("void _zv1_clip(", at)) != std::string::npos; ++at) ++clips;
  EXPECT_EQ(clips, 4u);  // one for each type that an untyped argument may have
  EXPECT_THAT(result.glsl, HasSubstr("vec3 PerformLighting_V1("));

  const Translated vertex = translate(request::StageKind::Vertex, "void main() { if (false) clip(1.0); }");
  EXPECT_THAT(vertex.glsl, HasSubstr("\n    clip(1.0);"));
}

TEST(UserCalls, TheCheapestOverloadIsMeant) {
  constexpr std::string_view kFunctions = R"(
float one(float a) { return a; }
int one(int a) { return a; }
float pair(float a, int b) { return a; }
int pair(int a, float b) { return a; }
float narrow(vec2 a) { return a.x; }
float narrow(vec4 a) { return a.x; }
float saturate(float a) { return a; }
float frac(float2 a, float b) { return b; }
float give(out float a) { a = 1; return a; }
float give(out vec2 a) { a = 1; return a.x; }
float sum(vec3 a, bool b) { return a.x; }
)";
  const Row rows[] = {
      {"int", "one(1)", "one(1)"},
      {"float", "one(f)", "one(f)"},
      {"float", "narrow(v3)", "narrow(v3.xy)"},
      {"float", "sum(v4, 1)", "sum(v4.xyz, (1 != 0))"},
      {"float", "sum(1, f)", "sum(vec3(1.0), (f != 0.0))"},
      {"float", "give(v2)", "give(v2)"},
      // A built-in is meant unless the shader's own function fits without loss.
      {"float", "saturate(i)", "saturate(float(i))"},
      {"vec2", "saturate(v2)", "clamp(v2, 0.0, 1.0)"},
      {"float", "frac(v2, 1)", "frac(v2, 1.0)"},
  };
  expect_all(rows, kFunctions);

  // GLSL may still tell which one is closer.
  const Translated ambiguous =
      translate_fragment(std::string(kFunctions) + "void main() { gl_FragColor = pair(1, 2); }");
  EXPECT_THAT(ambiguous.glsl, HasSubstr("gl_FragColor = pair(1, 2);"));
}

}  // namespace
TEST(UserCalls, ChoosingAmongOverloadsHasAnEnd) {
  std::string source;
  for (int i = 0; i < 256; ++i)
    source += "struct S" + std::to_string(i) + " { float a; }; void f(S" + std::to_string(i) + " s) {}";
  source += "void main() { S7 s;";
  for (int i = 0; i < 1000; ++i) source += "f(s);";
  EXPECT_THAT(
      translate_fragment(source + "}").errors,
      ::testing::ElementsAre("unsupported construct `f`: the calls of this stage choose among too many overloads"));
}

}  // namespace xlat::dialect
