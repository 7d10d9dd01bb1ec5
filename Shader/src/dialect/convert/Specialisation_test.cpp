#include "dialect/convert/Specialisation.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "dialect/TestStage.h"

namespace xlat::dialect {
namespace {

using ::testing::Contains;
using ::testing::Each;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Not;
using ::testing::SizeIs;

std::string accepted(std::string_view source) {
  const Translated result = translate_fragment(source);
  EXPECT_THAT(result.errors, IsEmpty());
  EXPECT_THAT(result.refusals, IsEmpty());
  return result.glsl;
}

TEST(Specialisation, EveryTextureGetsItsOwnCopy) {
  const std::string glsl = accepted(R"(
uniform sampler2D g_A;
uniform sampler2D g_B;
varying vec2 uv;
vec4 blur(sampler2D picture, vec2 at) { return texSample2D(picture, at) + texSample2D(picture, at + 0.1); }
vec4 both(sampler2D a, DECLARE_SAMPLER2D_PARAMETER(b)) { return blur(a, uv) - blur(b, uv); }
void main() { gl_FragColor = blur((g_A), uv) + blur(MAKE_SAMPLER2D_ARGUMENT(g_B), uv) + both(g_B, g_A); })");
  EXPECT_THAT(glsl, HasSubstr("blur_zv1(uv) + blur_zv2(uv) + both_zv1()"));
  EXPECT_THAT(glsl, HasSubstr("return texture(g_A, at) + texture(g_A, at + 0.1);"));
  EXPECT_THAT(glsl, HasSubstr("return texture(g_B, at) + texture(g_B, at + 0.1);"));
  EXPECT_THAT(glsl, HasSubstr("return blur_zv2(uv) - blur_zv1(uv);"));
  EXPECT_THAT(glsl, Not(HasSubstr("blur_zv3")));
}

TEST(Specialisation, OutputArraysAreSeenByTheCaller) {
  const std::string glsl = accepted(R"(
float table[4];
varying vec4 level;
void fill(out float a[4], inout vec4 last) { for (int i = 0; i < 4; i++) a[i] = i; last.x += 1; }
float sum(float a[4]) { a[0] += 1; return a[0] + a[1]; }
void main() { fill(table, level); gl_FragColor = sum(table); })");
  EXPECT_THAT(glsl, HasSubstr("table[i] = float(i);"));
  EXPECT_THAT(glsl, HasSubstr("level = _we_in_level;"));
  // An input is the function's own.
  EXPECT_THAT(glsl, HasSubstr("float a[4] = table;\n  a[0] += 1;"));
}

TEST(Specialisation, LocalsDoNotCatchTheNamesOfGlobals) {
  const std::string glsl = accepted(R"(
float a[2];
float b[2];
float swapped(float b[2], float a[2], float scale) {
  float first = b[0];
  { int a = 1; first += b[a]; }
  { float b = b[1]; first += b; }
  return first * a[1] * scale;
}
float own(float x[2], float a) { return x[0] * a; }
void main() { gl_FragColor = swapped(a, b, 1) + own(a, 2); })");
  EXPECT_THAT(glsl, HasSubstr(R"({
  float first = a[0];
  {
    int _zv_local_a = 1;
    first += a[_zv_local_a];
  }
  {
    float _zv_local_b = a[1];
    first += _zv_local_b;
  }
  return first * b[1] * scale;
})"));
  EXPECT_THAT(glsl, HasSubstr("float own_zv1(float _zv_local_a) {\n  return a[0] * _zv_local_a;"));
}

TEST(Specialisation, RecursionEndsInAnError) {
  const Translated alone = translate_fragment(R"(
uniform sampler2D g_A;
float again(sampler2D s, float x) { return x > 0 ? again(s, x - 1) : texSample2D(s, CAST2(x)).x; }
void main() { gl_FragColor = again(g_A, 3); })");
  EXPECT_THAT(alone.refusals, Contains(HasSubstr("ecursi")));

  // Each copy calls the next one.
  std::string chain = "uniform sampler2D g_A;\nfloat f0(sampler2D s) { return texSample2D(s, CAST2(0)).x; }\n";
  for (int i = 1; i <= 2000; ++i) {
    const std::string number = std::to_string(i);
    chain += "float f" + number + "(sampler2D s) { return f" + std::to_string(i - 1) + "(s); }\n";
  }
  EXPECT_THAT(translate_fragment(chain + "void main() { gl_FragColor = f2000(g_A); }").errors,
              ElementsAre(HasSubstr("too many copies of `f1000`")));
  EXPECT_THAT(translate_fragment(chain + "void main() { gl_FragColor = f500(g_A); }").errors, IsEmpty());
}

TEST(Specialisation, TellsWhatItCannotPass) {
  const Translated result = translate_fragment(R"(
float a[2];
float known(float x[2], float y[2]) { return x[0]; }
float unknown(float x[2]);
void main() { float b[2]; known(a, b); unknown(a); })");
  EXPECT_THAT(
      result.errors,
      ElementsAre("array-parameter specialisation limit: `known` is specialised for the global array or sampler "
                  "its call passes, and this call site passes a local or computed value for argument 2 (call "
                  "sites with different array arguments need a global array each)",
                  "`unknown` takes an array or sampler parameter and has no definition to specialise"));
}

}  // namespace
}  // namespace xlat::dialect
