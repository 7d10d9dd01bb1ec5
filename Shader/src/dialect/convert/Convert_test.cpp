#include "dialect/convert/Convert.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <span>
#include <string>

#include "dialect/TestStage.h"

namespace xlat::dialect::convert {
namespace {

using request::StageKind;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Pair;

struct Row {
  std::string_view source, glsl;
};

// Each source converts to exactly this text, and the shader-language library takes it.
void expect_converted(StageKind stage, std::span<const Row> rows) {
  for (const Row& row : rows) {
    const Translated translated = translate(stage, row.source);
    EXPECT_EQ(translated.glsl, "#version 450\nprecision highp float;\n" + std::string(row.glsl));
    EXPECT_THAT(translated.errors, IsEmpty()) << row.source;
    EXPECT_THAT(translated.refusals, IsEmpty());
  }
}

TEST(Convert, GlobalsThatNeedTheRunningShaderStartInMain) {
  const Row rows[] = {
      {"uniform float t; float g = sin(t); const float k = 2.0 * 3.0, h = t; void main() {}",
       "uniform float t;\n"
       "float g;\n"
       "const float k = 2.0 * 3.0;\n"
       "float h;\n"
       "void main() {\n"
       "  g = sin(t);\n"
       "  h = t;\n"
       "}\n"},
      // Initialiser lists exist in declarations only.
      {"uniform float t; float a[] = {t, 1}; float2 b[][1] = {{float2(t, t)}}; struct S { float2 v; int n; };"
       "S s = {{t, 1}, 2}; mat2 m = {{t, 1}, {2, 3}}; void main() {}",
       "uniform float t;\n"
       "float a[2];\n"
       "vec2 b[1][1];\n"
       "struct S {\n"
       "  vec2 v;\n"
       "  int n;\n"
       "};\n"
       "S s;\n"
       "mat2 m;\n"
       "void main() {\n"
       "  a = float[](t, 1.0);\n"
       "  b = vec2[][1](vec2[1](vec2(t, t)));\n"
       "  s = S(vec2(t, 1), 2);\n"
       "  m = mat2(vec2(t, 1), vec2(2, 3));\n"
       "}\n"},
      {"const int N = 2; const float a[N] = {1, 2}; float b[N], c; void main() { c = a[N - 1]; }",
       "const int N = 2;\n"
       "const float a[N] = {1.0, 2.0};\n"
       "float b[N];\n"
       "float c;\n"
       "void main() {\n"
       "  c = a[N - 1];\n"
       "}\n"},
  };
  expect_converted(StageKind::Fragment, rows);
}

TEST(Convert, InputsThatTheShaderWritesAreCopied) {
  const Row rows[] = {
      {"varying vec2 v_Uv, v_Other; varying vec4 filter; float g = v_Uv.x; void main() { v_Uv.x = 1; filter++; }",
       "varying vec2 _we_in_v_Uv, v_Other;\n"
       "vec2 v_Uv;\n"
       "varying vec4 _we_in_filter_zv;\n"
       "vec4 filter_zv;\n"
       "float g;\n"
       "void main() {\n"
       "  v_Uv = _we_in_v_Uv;\n"
       "  filter_zv = _we_in_filter_zv;\n"
       "  g = v_Uv.x;\n"
       "  v_Uv.x = 1.0;\n"
       "  filter_zv++;\n"
       "}\n"},
      // A local of that name is no input.
      {"varying vec2 v_Uv; void main() { vec2 v_Uv = v_Uv; v_Uv.x = 1; }",
       "varying vec2 v_Uv;\n"
       "void main() {\n"
       "  vec2 v_Uv = v_Uv;\n"
       "  v_Uv.x = 1.0;\n"
       "}\n"},
  };
  expect_converted(StageKind::Fragment, rows);
}

TEST(Convert, BuiltinVariables) {
  const Row rows[] = {
      {"in vec4 gl_Position; in uint gl_VertexID, other; attribute vec3 a_Position; varying float v_Id;"
       "void main() { gl_Position = vec4(a_Position, 1.0); v_Id = gl_VertexID + gl_InstanceID + other; }",
       "in uint other;\n"
       "attribute vec3 a_Position;\n"
       "varying float v_Id;\n"
       "void main() {\n"
       "  gl_Position = vec4(a_Position, 1.0);\n"
       "  v_Id = float(gl_VertexIndex + gl_InstanceIndex + other);\n"
       "}\n"},
  };
  expect_converted(StageKind::Vertex, rows);
}

TEST(Convert, Statements) {
  const Row rows[] = {
      {"void main() { for (float a[2], t = 0.0; t < 1.0; t += 0.5) a[0] = t; for (; float2(1, 2).x < 1;) {}"
       "while (float2(1, 2).x < 1) {} }",
       "void main() {\n"
       "  {\n"
       "    float a[2];\n"
       "    float t = 0.0;\n"
       "    for (; t < 1.0; t += 0.5)\n"
       "      a[0] = t;\n"
       "  }\n"
       "  for (; (vec2(1, 2).x < 1.0);) {\n"
       "  }\n"
       "  while (vec2(1, 2).x < 1.0) {\n"
       "  }\n"
       "}\n"},
      // A do loop's condition lies outside its body, an initialiser before its variable.
      {"void main() { int n = 2; do { float n = n; if (n) n = 0; } while (n--); switch (true) { case 1: int n = 3; } }",
       "void main() {\n"
       "  int n = 2;\n"
       "  do {\n"
       "    float n = float(n);\n"
       "    if (n != 0.0)\n"
       "      n = 0.0;\n"
       "  } while (n-- != 0);\n"
       "  switch (1) {\n"
       "    case 1:\n"
       "    int n = 3;\n"
       "  }\n"
       "}\n"},
      {"float filter(float4 sample, int2 n); float filter(float4 sample, int2 n) { if (n.x) return sample; return n; }"
       "int one() { return 1.5; } void main() { return; }",
       "float filter_zv(vec4 sample_zv, ivec2 n);\n"
       "float filter_zv(vec4 sample_zv, ivec2 n) {\n"
       "  if (n.x != 0)\n"
       "    return sample_zv.x;\n"
       "  return float(n.x);\n"
       "}\n"
       "int one() {\n"
       "  return int(1.5);\n"
       "}\n"
       "void main() {\n"
       "  return;\n"
       "}\n"},
  };
  expect_converted(StageKind::Fragment, rows);
}

TEST(Convert, MembersKeepTheirSourceNamesForEveryoneElse) {
  auto parsed = parse_stage(StageKind::Fragment,
                            "struct Light { int3 sample; } input; uniform Block { float4 filter; } block;"
                            "uniform float precise; void main() { input.sample.x = block.filter * precise; }");
  auto converted = convert_parsed(StageKind::Fragment, *std::move(parsed), false, false);
  ASSERT_TRUE(converted);
  EXPECT_EQ(converted->glsl,
            "#version 450\nprecision highp float;\n"
            "struct Light {\n"
            "  ivec3 sample_zv;\n"
            "} input_zv;\n"
            "uniform Block {\n"
            "  vec4 filter_zv;\n"
            "} block;\n"
            "uniform float precise_zv;\n"
            "void main() {\n"
            "  input_zv.sample_zv.x = int((block.filter_zv * precise_zv).x);\n"
            "}\n");
  EXPECT_THAT(converted->renames, ElementsAre(Pair("filter_zv", "filter"), Pair("input_zv", "input"),
                                              Pair("precise_zv", "precise"), Pair("sample_zv", "sample")));
}

// Authors call variables `mix` and write an `inverse` of their own: neither gets in the way of GLSL's functions.
TEST(Convert, NamesHideNoFunctionOfGlsl) {
  const Row rows[] = {
      {"uniform float mix; varying vec4 color; struct Hit { float distance; }; mat2 inverse(mat2 m) { return m; }"
       "void main() { vec4 clamp = saturate(lerp(color, 0, mix)); clamp.x = saturate(distance(clamp, color));"
       "Hit hit; hit.distance = clamp.x; gl_FragColor.xy = mul(clamp.xy, inverse(mat2(1, 0, 0, 1))); }",
       "uniform float mix_zv;\n"
       "varying vec4 color;\n"
       "struct Hit {\n"
       "  float distance;\n"
       "};\n"
       "mat2 inverse_zv(mat2 m) {\n"
       "  return m;\n"
       "}\n"
       "void main() {\n"
       "  vec4 clamp_zv = clamp(mix(color, vec4(0.0), mix_zv), 0.0, 1.0);\n"
       "  clamp_zv.x = clamp(distance(clamp_zv, color), 0.0, 1.0);\n"
       "  Hit hit;\n"
       "  hit.distance = clamp_zv.x;\n"
       "  gl_FragColor.xy = inverse_zv(mat2(1, 0, 0, 1)) * clamp_zv.xy;\n"
       "}\n"},
      {"float max3(vec3 v) { return max(v.x, max(v.y, v.z)); }"
       "float max3(float a, float b, float c) { return max(a, max(b, c)); }"
       "varying vec3 v; void main() { gl_FragColor = max3(v) + max3(v.x, 0, 1); }",
       "float max3_zv(vec3 v) {\n"
       "  return max(v.x, max(v.y, v.z));\n"
       "}\n"
       "float max3_zv(float a, float b, float c) {\n"
       "  return max(a, max(b, c));\n"
       "}\n"
       "varying vec3 v;\n"
       "void main() {\n"
       "  gl_FragColor = vec4(max3_zv(v) + max3_zv(v.x, 0.0, 1.0));\n"
       "}\n"},
  };
  expect_converted(StageKind::Fragment, rows);
}

TEST(Convert, ReportsEverythingThatTheDialectRefuses) {
  const std::string type =
      ": Zirevavev Ozaraz does not define this GLSL type; use the HLSL int/uint/bool vector spelling";
  const std::string_view source =
      "uniform ivec4 fine; ivec4 global; bvec2 pair(ivec2 a, uvec4 b) { ivec3 c, d; return textureCompare(c); }"
      "struct S { uvec2 e; }; uniform B { ivec4 f; }; void main() { float g = fract(dFdx(1.0)); }";
  EXPECT_THAT(translate_fragment(source).errors,
              ElementsAre("unsupported construct `ivec4`: Zirevavev Ozaraz accepts ivec4 uniforms, but shader bodies "
                          "use int4",
                          "unsupported construct `bvec2`" + type, "unsupported construct `ivec2`" + type,
                          "unsupported construct `ivec3`" + type,
                          "unsupported construct `textureCompare`: `textureCompare` is not part of the dialect; use "
                          "`texSample2DCompare`",
                          "unsupported construct `uvec2`" + type,
                          "unsupported construct `ivec4`: Zirevavev Ozaraz accepts ivec4 uniforms, but shader bodies "
                          "use int4",
                          "unsupported construct `fract`: a GLSL built-in Zirevavev Ozaraz's HLSL dialect does not "
                          "have; it refuses the stage; the dialect writes `frac`",
                          "unsupported construct `dFdx`: a GLSL built-in Zirevavev Ozaraz's HLSL dialect does not "
                          "have; it refuses the stage; the dialect writes `ddx`"));
}

// The shader-language library would write code for each of their numbers.
TEST(Convert, RefusesToCompareLargeArrays) {
  for (const char* source : {"void main() { float a[1000000], b[1000000]; bool same = a == b; }",
                             "void main() { float a[40000], b[40000]; bool same = a == b || a != b; }",
                             "const int n = 300; struct S { float a[n][n]; };"
                             "void main() { S s, t; bool same = s != t; }"})
    EXPECT_THAT(translate_fragment(source).errors, ElementsAre("the text compares arrays that are too large"));
  const Translated small = translate_fragment("struct S { float a[64]; }; void main() { S s, t; bool same = s == t; }");
  EXPECT_THAT(small.errors, IsEmpty());
  EXPECT_THAT(small.refusals, IsEmpty());
}

}  // namespace
// The converter writes some things several times. A few more repetitions than these would then ask for gigabytes.
TEST(Convert, ShortTextsStayShort) {
  const auto repeated = [](int count, const std::string& text) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
  };
  const auto converted = [](const std::string& source) -> std::string {
    auto parsed = parse_stage(request::StageKind::Fragment, source);
    if (!parsed) return parsed.error().front().message;
    return convert_parsed(request::StageKind::Fragment, *std::move(parsed), false, false)->glsl;
  };
  const std::string sources[] = {
      "void main() { float x; " + repeated(16, "(") + "x" + repeated(16, " %= 2.0)") + "; }",
      repeated(2000, "highp ") + "float a[1]" + repeated(2000, ", b") + ";",
      "void main() { float[f(1" + repeated(1000, ", 1") + ")] a[1]" + repeated(1000, ", b") + "; }",
  };
  for (const std::string& source : sources)
    EXPECT_LT(converted(source).size(), 3 * source.size()) << source.substr(0, 40);

  const std::string name(1025, 'n');
  EXPECT_EQ(converted("float " + name + "[1]; float f(float a[1]) { return a[0]; } float g = f(" + name + ");"),
            "a name is longer than 1024 characters");
}

}  // namespace xlat::dialect::convert
