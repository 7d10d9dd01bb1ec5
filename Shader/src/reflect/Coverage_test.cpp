#include "reflect/Coverage.h"

#include <gtest/gtest.h>

#include <bit>
#include <ctime>
#include <sstream>
#include <string>
#include <utility>
#include <variant>

namespace xlat::reflect::coverage {
namespace {

constexpr const char* kBlock =
    "#version 450\nprecision highp float;\n"
    "layout(set = 0, binding = 1) uniform texture2D picture;\n"
    "layout(set = 0, binding = 2) uniform sampler sampling;\n"
    "layout(std140, set = 0, binding = 0) uniform GlobalUniforms { mat4 matrix; mat3x4 narrow; vec4 tint; float fade; "
    "};\n";

moduleir::Module module_of(request::StageKind kind, const std::string& text) {
  language::Compiled compiled = language::compile(kind, kBlock + text);
  if (!compiled.errors.empty()) throw std::runtime_error(compiled.errors.front().message);
  return {std::move(compiled.spirv), compiled.globals};
}

std::string position(const std::string& code) {
  const moduleir::Module module = module_of(request::StageKind::Vertex,
                                            "layout(location = 0) in vec3 a_Position;\n"
                                            "layout(location = 1) in vec4 a_Wide;\n"
                                            "layout(location = 2) in vec2 a_Uv;\n" +
                                                code);
  const auto names = InputNames::from_pairs({{"a_Position", "authored"}});
  const auto source = vertex_position(module, module.entry_points().front(), names);
  return source ? source->input + (source->matrix ? " by " + *source->matrix : "") : "unknown";
}

TEST(Coverage, VertexPositionIsAnInputTimesAMatrix) {
  const struct {
    const char* code;
    const char* source;
  } cases[] = {
      {"void main() { gl_Position = vec4(a_Position, 1.0); }", "authored"},
      {"void main() { gl_Position = matrix * vec4(a_Position, 1.0); }", "authored by matrix"},
      {"void main() { gl_Position = matrix * vec4(a_Wide.xyz, 1.0); }", "a_Wide by matrix"},
      {"void main() { vec4 p = vec4(a_Position.x, a_Position.yz, 1); mat4 m = matrix; gl_Position = m * p; }",
       "authored by matrix"},
      {"vec3 p; void set() { p = a_Position; } void main() { set(); gl_Position = vec4(p, 1.0); }", "authored"},
      {"void main() { gl_Position = vec4(a_Position, 1.0); if (fade > 0.5) return; }", "authored"},
      {"void main() { if (fade > 0.5) return; gl_Position = vec4(a_Position, 1.0); }", "unknown"},
      {"void main() { gl_Position = a_Wide; }", "unknown"},
      {"void main() { gl_Position = vec4(a_Position.xy, 0.0, 1.0); }", "unknown"},
      {"void main() { gl_Position = vec4(a_Position.yxz, 1.0); }", "unknown"},
      {"void main() { gl_Position = vec4(a_Uv, a_Position.z, 1.0); }", "unknown"},
      {"void main() { gl_Position = vec4(a_Position, 1.0) * matrix; }", "unknown"},
      {"void main() { gl_Position = fade * vec4(a_Position, 1.0); }", "unknown"},
      {"void main() { gl_Position = vec4(a_Position, 1.0); gl_Position.z = 0.0; }", "unknown"},
      {"void main() { if (fade > 0.5) gl_Position = vec4(a_Position, 1.0); else gl_Position = a_Wide; }", "unknown"},
      {"void main() { for (int i = 0; i < 1; ++i) gl_Position = vec4(a_Position, 1.0); }", "unknown"},
      {"void main() { vec3 p; gl_Position = vec4(p, 1.0); p = a_Position; }", "unknown"},
      {"void move(inout vec3 p) { p.x += 1.0; } void main() { vec3 p = a_Position; move(p); gl_Position = vec4(p, "
       "1.0); }",
       "unknown"},
      {"void main() { vec3 p = a_Position; float f = modf(fade, p.x); gl_Position = vec4(p, 1.0); }", "unknown"},
      {"out float gl_ClipDistance[1]; void main() { gl_Position = vec4(a_Position, 1.0); gl_ClipDistance[0] = fade; }",
       "unknown"},
  };
  for (const auto& [code, source] : cases) EXPECT_EQ(position(code), source) << code;
}

// The components one after the other, each as its factors joined by "*", or "?" where it is not known.
std::string colour(const std::string& code) {
  const moduleir::Module module =
      module_of(request::StageKind::Fragment, "layout(location = 0) out vec4 colour;\n" + code);
  const auto components = fragment_colour(module, module.entry_points().front());
  if (!components) return "unknown";
  std::ostringstream text;
  for (const auto& component : *components) {
    const char* separator = " ";
    if (!component) text << " ?";
    for (const reflection::ColourFactor& factor : component.value_or(reflection::ColourProduct())) {
      text << std::exchange(separator, "*");
      if (const auto* uniform = std::get_if<reflection::UniformComponent>(&factor))
        text << uniform->uniform << uniform->component;
      else
        text << std::bit_cast<float>(std::get<std::uint32_t>(factor));
    }
  }
  return text.str().substr(1);
}

TEST(Coverage, FragmentColourIsAProductPerComponent) {
  const struct {
    const char* code;
    const char* colour;
  } cases[] = {
      {"void main() { colour = vec4(texture(sampler2D(picture, sampling), vec2(0)).rgb, 1.0); }", "? ? ? 1"},
      {"void main() { colour = texture(sampler2D(picture, sampling), vec2(0)) * tint; }", "unknown"},
      {"void main() { colour = 2.0 * tint; }", "tint0*2 tint1*2 tint2*2 tint3*2"},
      {"void main() { colour = tint * vec4(fade, 0.5, 1.0, fade); }", "tint0*fade0 tint1*0.5 tint2*1 tint3*fade0"},
      {"void main() { vec4 c = vec4(0.0, tint.ga, 0.5); colour = c.wzyx; }", "0.5 tint3 tint1 0"},
      {"void main() { colour = vec4(tint.rgb + 1.0, fade); }", "? ? ? fade0"},
      {"void main() { vec4 c = tint; c = c; colour = c; }", "unknown"},
      {"void main() { if (fade > 0.5) discard; colour = vec4(1.0); }", "unknown"},
      {"void main() { colour = vec4(1.0); colour.a = fade; }", "unknown"},
  };
  for (const auto& [code, expected] : cases) EXPECT_EQ(colour(code), expected) << code;
}

TEST(Coverage, RepeatedProductsAndCopiesStaySmall) {
  std::string code = "void main() { float f0 = fade; vec4 c0 = tint;\n";
  for (int i = 1; i < 60; ++i) {
    const std::string last = std::to_string(i - 1);
    const std::string now = std::to_string(i);
    code += "float f" + now + " = f" + last + " * f" + last + "; vec4 c" + now + " = vec4(c" + last + ".w, c" + last +
            ".z, c" + last + ".y, c" + last + ".x);\n";
  }
  const std::clock_t start = std::clock();
  EXPECT_EQ(colour(code + "colour = vec4(c59.xyz, f59); }"), "unknown");
  EXPECT_EQ(colour(code + "colour = vec4(c20.xyz, f3); }"),
            "tint0 tint1 tint2 fade0*fade0*fade0*fade0*fade0*fade0*fade0*fade0");
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

TEST(Coverage, AFragmentStageAlwaysWritesUnlessItMayDiscard) {
  const struct {
    const char* code;
    bool always;
  } cases[] = {
      {"layout(location = 0) out vec4 c; void main() { c = tint; }", true},
      {"layout(location = 0) out vec4 c; void main() { if (fade > 0.5) return; c = tint; }", true},
      {"layout(location = 0) out vec4 c; void unused() { discard; } void main() { c = tint; }", false},
      {"layout(location = 0) out vec4 c; void main() { c = tint; gl_SampleMask[0] = 1; }", false},
      {"layout(location = 0) out vec3 c; void main() { c = tint.rgb; }", false},
      {"layout(location = 1) out vec4 c; void main() { c = tint; }", false},
      {"void main() {}", false},
  };
  for (const auto& [code, always] : cases)
    EXPECT_EQ(fragment_always_writes(module_of(request::StageKind::Fragment, code)), always) << code;
}

}  // namespace
}  // namespace xlat::reflect::coverage
