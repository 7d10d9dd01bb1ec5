// What the translator proves of an effect holds when it is drawn: the renderer leaves out work on the strength of it.
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <random>

#include "Platform/Gpu/TestValidation.h"
#include "Tests/Translation/Effect.h"
#include "backend/MslBackend.h"
#include "pipeline/TestExampleShaders.h"
#include "preprocess/Preprocess.h"
#include "reflect/ModuleReflector.h"

namespace translation {
namespace {

using xlat::reflection::Reflection;
using xlat::request::StageKind;

constexpr uint32_t kSide = 24;

// An effect beside its reflection, with every uniform and texture filled with noise.
class NoisyEffect {
 public:
  NoisyEffect(const std::string& vertex, const std::string& fragment)
      : effect_(gpu::systemDevice(), vertex, fragment), random_(7) {
    const auto program = xlat::legalize::legalize({.vertex = vertex, .fragment = fragment, .high_bindings = true});
    std::vector<Reflection> stages;
    for (const auto* legal : {&*program->vertex, &*program->fragment}) {
      const auto compiled = xlat::backend::compile_glsl(legal->kind, legal->text);
      stages.push_back(*xlat::reflect::reflect_module(legal->kind, compiled->module, {}));
    }
    reflection = *Reflection::merge(stages);
    for (const auto& texture : program->layout.textures)
      if (texture.kind == xlat::legalize::collect::TextureKind::D2)
        effect_.bind(texture.name, painted(16, 16, [&](float, float) {
                       return Colour{number(), number(), number(), 1};
                     }));
    if (!program->layout.block) return;
    for (const auto& member : program->layout.block->members) {
      const bool is_integer = member.block_type.starts_with('u') || member.block_type.starts_with('i');
      members.push_back({member.name, is_integer});
      change(members.back());
    }
  }

  struct Member {
    std::string name;
    bool is_integer;
  };

  // Gives the member other numbers than it had.
  void change(const Member& member) {
    const auto& known = reflection.uniform_blocks.front().members;
    const auto layout = std::ranges::find(known, member.name, &xlat::reflection::BlockMember::name);
    const size_t count = size_t(layout->element_count) * std::max(layout->array_count, 1u);
    if (member.is_integer) {
      effect_.set(member.name, std::vector<float>(count, float(++integer_ % 4)));
      return;
    }
    std::vector<float>& numbers = values[member.name];
    numbers.resize(count);
    for (float& value : numbers) value = number();
    // A matrix stays near the identity, so that the square stays in sight.
    if (layout->element_count == 16)
      for (size_t i = 0; i < count; ++i) numbers[i] = numbers[i] * 0.1f + (i % 16 % 5 == 0 ? 1.0f : 0.0f);
    effect_.set(member.name, numbers);
  }

  std::vector<Colour> draw() { return effect_.draw(kSide, kSide).pixels; }

  Reflection reflection;
  std::vector<Member> members;
  std::map<std::string, std::vector<float>> values;

 private:
  float number() { return float(random_() % 1000 + 1) / 1000; }

  Effect effect_;
  std::mt19937 random_;
  int integer_ = 0;
};

void expect_only_read_uniforms_matter(NoisyEffect& effect, const std::string& name) {
  ASSERT_TRUE(effect.reflection.read_uniforms) << name;
  size_t changes = 0;
  std::vector<Colour> before = effect.draw();
  for (const auto& member : effect.members) {
    effect.change(member);
    std::vector<Colour> after = effect.draw();
    if (!effect.reflection.read_uniforms->contains(member.name))
      EXPECT_EQ(before, after) << name << ": " << member.name;
    else
      changes += before != after;
    before = std::move(after);
  }
  EXPECT_TRUE(changes > 0 || effect.reflection.read_uniforms->empty()) << name;
}

TEST(Proofs, UniformsThatAreNotReadNeverChangeAPixel) {
  xlat::ExampleFiles files;
  for (const xlat::ExampleShader& example : xlat::example_shaders()) {
    std::string stages[2];
    for (const StageKind kind : {StageKind::Vertex, StageKind::Fragment})
      stages[size_t(kind)] =
          xlat::preprocess::preprocess_stage_with(kind, files.text(example.name, kind), example.combos, files)->text;
    NoisyEffect effect(stages[0], stages[1]);
    expect_only_read_uniforms_matter(effect, example.name);
  }
}

constexpr const char* kVertex = R"(
uniform mat4 u_Matrix;
uniform float u_Idle;
attribute vec3 a_Position;
attribute vec2 a_TexCoord;
varying vec2 v_TexCoord;
void main() {
	float idle = u_Idle * 2.0;
	gl_Position = mul(vec4(a_Position, 1.0), u_Matrix);
	v_TexCoord = a_TexCoord;
}
)";

TEST(Proofs, AProvedColourIsTheColourDrawn) {
  const char* const bodies[] = {
      "gl_FragColor = vec4(texSample2D(g_Texture0, v_TexCoord).rgb, u_Alpha * 0.5);",
      "gl_FragColor = u_Tint * u_Alpha;",
      "vec4 colour = vec4(u_Tint.gb, 0.25, 1.0); gl_FragColor = colour.wzyx * u_Tint.a;",
  };
  for (const char* body : bodies) {
    NoisyEffect effect(kVertex,
                       std::string("uniform sampler2D g_Texture0;\nuniform vec4 u_Tint;\n"
                                   "uniform float u_Alpha;\nuniform float u_Unused;\nvarying vec2 v_TexCoord;\n"
                                   "void main() { float dead = u_Unused; ") +
                           body + " }");
    EXPECT_FALSE(effect.reflection.read_uniforms->contains("u_Unused")) << body;
    EXPECT_FALSE(effect.reflection.read_uniforms->contains("u_Idle")) << body;
    expect_only_read_uniforms_matter(effect, body);
    ASSERT_TRUE(effect.reflection.vertex_position && effect.reflection.fragment_colour) << body;
    EXPECT_EQ(effect.reflection.vertex_position->matrix, "u_Matrix");

    const Colour drawn = effect.draw()[kSide * kSide / 2 + kSide / 2];
    for (size_t i = 0; i < 4; ++i) {
      const auto& product = (*effect.reflection.fragment_colour)[i];
      if (!product) continue;
      float expected = 1;
      for (const auto& factor : *product) {
        const auto* uniform = std::get_if<xlat::reflection::UniformComponent>(&factor);
        expected *= uniform ? effect.values[uniform->uniform][uniform->component]
                            : std::bit_cast<float>(std::get<uint32_t>(factor));
      }
      EXPECT_NEAR(drawn[i], expected, 1e-4f) << body << " channel " << i;
    }
  }
}

}  // namespace
}  // namespace translation
