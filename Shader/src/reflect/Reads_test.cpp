#include "reflect/Reads.h"

#include <gtest/gtest.h>

#include <ctime>
#include <set>
#include <string>

namespace xlat::reflect::reads {
namespace {

using Names = std::optional<std::set<std::string>>;

Names reads(const std::string& code) {
  const std::string text = R"(#version 450
precision highp float;
layout(set = 0, binding = 1) uniform texture2D picture;
layout(set = 0, binding = 2) uniform sampler sampling;
layout(set = 0, binding = 3, rgba8) uniform image2D stored;
layout(std140, set = 0, binding = 0) uniform GlobalUniforms { float a; float b; float c; vec4 tint; vec4 row[4]; };
layout(location = 0) out vec4 colour;
)" + code;
  language::Compiled compiled = language::compile(request::StageKind::Fragment, text);
  if (!compiled.errors.empty()) throw std::runtime_error(compiled.errors.front().message);
  const moduleir::Module module(std::move(compiled.spirv), compiled.globals);
  return read_members(module, module.entry_points().front().function);
}

TEST(Reads, NamesTheMembersThatReachAnOutputOrABranch) {
  const struct {
    const char* code;
    Names names;
  } cases[] = {
      {"void main() { colour = vec4(1.0); float dead = a; }", Names::value_type()},
      {"void main() { float x = a; colour = tint * x; x = b; }", {{"a", "b", "tint"}}},
      {"void main() { colour = texture(sampler2D(picture, sampling), vec2(a, 0.0), b); }", {{"a", "b"}}},
      {"void main() { colour = vec4(1.0); if (a > 0.5) colour = vec4(1.0); }", {{"a"}}},
      {"void main() { switch (int(a)) { case 1: discard; } for (int i = 0; i < int(b); ++i) { float x = c; } }",
       {{"a", "b"}}},
      {"void main() { colour = row[int(a)]; }", {{"a", "row"}}},
      {"void main() { float x[4]; x[int(a)] = b; colour = vec4(x[1]); }", {{"a", "b"}}},
      {"float f(float x) { return x * a; } void main() { colour = vec4(f(b)); }", {{"a", "b"}}},
      {"float f(float x) { return x * a; } void main() { float dead = f(b); colour = vec4(c); }", {{"c"}}},
      {"void f(out float x) { x = a; } void main() { float x; f(x); colour = vec4(x); }", {{"a"}}},
      {"void f(inout float x) { x = a; } void main() { float x = b; f(x); colour = vec4(c); }", {{"c"}}},
      {"float g; void f() { g = a; } void main() { f(); colour = vec4(g); }", {{"a"}}},
      {"float g; void f() { g = a; } void main() { f(); colour = vec4(1.0); }", Names::value_type()},
      {"void unused() { colour = vec4(a); } void main() { colour = vec4(b); }", {{"b"}}},
      {"void main() { colour = vec4(a > 0.5 && b > 0.5 ? c : 1.0); }", {{"a", "b", "c"}}},
      {"void main() { float whole; float rest = modf(a, whole); colour = vec4(whole); }", {{"a"}}},
      {"void main() { imageStore(stored, ivec2(0), tint); colour = vec4(a); }", std::nullopt},
  };
  for (const auto& [code, names] : cases) EXPECT_EQ(reads(code), names) << code;
}

TEST(Reads, LongChainsThroughVariablesTakeOnePass) {
  constexpr int kLength = 10'000;
  std::string code;
  for (int i = 0; i <= kLength; ++i) code += "float v" + std::to_string(i) + ";\n";
  code += "void main() {\n";
  for (int i = 0; i < kLength; ++i) code += "v" + std::to_string(i) + " = v" + std::to_string(i + 1) + ";\n";
  code += "v" + std::to_string(kLength) + " = a; colour = vec4(v0); }\n";
  const std::clock_t start = std::clock();
  EXPECT_EQ(reads(code), (Names{{"a"}}));
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

}  // namespace
}  // namespace xlat::reflect::reads
