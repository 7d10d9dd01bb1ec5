// What the dialect's functions, operators and silent conversions come to on a GPU, beside the same numbers from C++.
#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "Tests/Translation/Effect.h"

namespace translation {
namespace {

constexpr Colour kP = {0.3f, -1.7f, 2.5f, 0.8f}, kQ = {1.2f, 0.4f, -0.6f, 2.0f};

Colour all(float value) { return {value, value, value, value}; }

template <class F>
Colour each(F function) {
  Colour result{};
  for (size_t i = 0; i < 4; ++i) result[i] = function(kP[i], kQ[i]);
  return result;
}

struct Row {
  std::string body;  // of a function that returns a vec4; it sees p, q, i = -7, k = 3 and u = 44
  Colour expected;
};

std::vector<Row> rows() {
  const float dot = kP[0] * kQ[0] + kP[1] * kQ[1] + kP[2] * kQ[2];
  return {
      {"return frac(p);", each([](float p, float) { return p - std::floor(p); })},
      {"return lerp(p, q, 0.25);", each([](float p, float q) { return std::lerp(p, q, 0.25f); })},
      {"return saturate(p);", each([](float p, float) { return std::clamp(p, 0.0f, 1.0f); })},
      {"return rsqrt(p.z) + log10(q.x);", all(1 / std::sqrt(kP[2]) + std::log10(kQ[0]))},
      {"return atan2(p, q);", each([](float p, float q) { return std::atan2(p, q); })},
      {"return fmod(p, q);", each([](float p, float q) { return std::fmod(p, q); })},
      {"return p % 0.7;", each([](float p, float) { return std::fmod(p, 0.7f); })},
      {"return asfloat(asint(p)) + asint(2);", each([](float p, float) { return p + 2; })},
      {"return vec4(countbits(u), firstbithigh(u), firstbitlow(u), 0);", {3, 5, 2, 0}},
      {"vec4 whole; vec4 rest = modf(p, whole); return rest + whole * 2;",
       each([](float p, float) { return p + std::trunc(p); })},
      {"return pow(abs(p), 2) + max(q, 0);", each([](float p, float q) { return p * p + std::max(q, 0.0f); })},

      // A vector is a row, and the constructor of a matrix takes it row by row.
      {"return mul(vec2(1, 2), mat2(1, 2, 3, 4)).xyxy;", {7, 10, 7, 10}},
      {"return mul(mat2(1, 2, 3, 4), vec2(1, 2)).xyxy;", {5, 11, 5, 11}},
      {"return mul(mat2(1, 2, 3, 4), mat2(0, 1, 1, 0))[0].xyxy;", {2, 1, 2, 1}},
      {"return mul(p.xyz, q.xyz);", all(dot)},

      // The narrower side decides the width, the more general one the kind.
      {"return dot(p, q.xyz);", all(dot)},
      {"return distance(p.xy, 0);", all(std::hypot(kP[0], kP[1]))},
      {"vec2 sum = p + q.xy; return sum.xyxy;", {1.5f, -1.3f, 1.5f, -1.3f}},
      {"vec3 sum = p.xyz + float2(1, 2); return vec4(sum, 0);", {1.3f, 0.3f, 2.5f, 0}},
      {"return i / 2 + 0.5;", all(-2.5f)},
      {"return (p.x > 0) + (i && k) * 2 + !i;", all(3)},
      {"return p.y < 0 ? 1 : 0.5;", all(1)},

      // Integers are cut off, not rounded, and keep their sign.
      {"return vec4(i % k, i % -k, k % i, u % 7);", {-1, -1, 3, 2}},
      {"int n = i; n *= 0.5; int m = p.y; return vec4(n, m, 0, 0);", {-3, -1, 0, 0}},
      {"int n = i; n += 2.9; int m = k; m -= 0.5; int r = i; r %= 2.5; return vec4(n, m, r, 0);", {-4, 2, -2, 0}},
      {"struct Ray { vec2 way; float length; }; Ray ray; ray.length = 3; ray.way = p.xy * ray.length; return "
       "ray.way.xyxy;",
       {0.9f, -5.1f, 0.9f, -5.1f}},
      {"uint n = u; n = n >> 2 ^ 1; bool b = true; b &= n == 10u; return vec4(n, b, b | i, 0);", {10, 1, -7, 0}},
  };
}

TEST(Dialect, ComesToTheNumbersThatCppComputes) {
  const std::vector<Row> table = rows();
  std::string functions, choice;
  for (size_t row = 0; row < table.size(); ++row) {
    const std::string n = std::to_string(row);
    functions += "vec4 row" + n + "() { " + table[row].body + " }\n";
    choice += "  if (row == " + n + ") result = row" + n + "();\n";
  }
  Effect effect(gpu::systemDevice(),
                "attribute vec3 a_Position;\nvoid main() { gl_Position = vec4(a_Position, 1.0); }\n",
                "uniform vec4 p, q;\nuniform int i, k;\nuniform uint u;\n" + functions +
                    "void main() {\n  vec4 result = 0;\n  int row = gl_FragCoord.x;\n" + choice +
                    "  gl_FragColor = result / 64 + 0.5;\n}\n");
  effect.set("p", {kP.begin(), kP.end()});
  effect.set("q", {kQ.begin(), kQ.end()});
  effect.set("i", {-7});
  effect.set("k", {3});
  effect.set("u", {44});

  const Picture drawn = effect.draw(uint32_t(table.size()), 1);
  for (uint32_t row = 0; row < table.size(); ++row)
    for (size_t i = 0; i < 4; ++i)
      EXPECT_NEAR((drawn.at(row, 0)[i] - 0.5f) * 64, table[row].expected[i], 0.003f)
          << table[row].body << " component " << i;
}

}  // namespace
}  // namespace translation
