#include "legalize/Block.h"

#include <random>

#include "legalize/TestProgram.h"

namespace xlat::legalize::block {
namespace {

using dialect::ty::Ty;

// Where std140 puts the member that follows `offset`, which moves past it.
std::uint32_t place(const BlockMemberPlan& member, std::uint32_t& offset) {
  const Ty stored = *uniforms::parse_type(member.block_type);
  const std::uint32_t width = stored.is(Ty::Tag::Scalar) ? 1 : stored.is(Ty::Tag::Matrix) ? stored.rows : stored.width;
  const std::uint32_t vectors = (stored.is(Ty::Tag::Matrix) ? stored.cols : 1) * member.count.value_or(1);
  const bool is_list = member.count || stored.is(Ty::Tag::Matrix);
  const std::uint32_t alignment = is_list || width > 2 ? 16 : width * 4;
  const std::uint32_t start = (offset + alignment - 1) / alignment * alignment;
  offset = start + (is_list ? vectors * 16 : width * 4);
  return start;
}

TEST(Block, BothStagesFindEveryMemberAtItsPlace) {
  std::mt19937 random(11);
  constexpr const char* kTypes[] = {"float", "vec2", "vec3", "vec4", "int", "ivec4", "bool", "mat2", "mat3", "mat4"};
  std::string declarations[2];
  for (int i = 0; i < 120; ++i) {
    const std::string type = kTypes[random() % std::size(kTypes)];
    const std::string size = random() % 3 == 0 && type != "bool" ? '[' + std::to_string(random() % 4 + 1) + ']' : "";
    declarations[random() % 2] += "uniform " + type + " u" + std::to_string(i) + size + ";\n";
  }
  const LegalProgram program = legal(declarations[0] + "void main() { gl_Position = CAST4(1); }",
                                     declarations[1] + "void main() { gl_FragColor = CAST4(1); }");
  ASSERT_EQ(program.layout.block->members.size(), 120u);

  for (const auto* stage : {&*program.vertex, &*program.fragment}) {
    const auto compiled = backend::compile_glsl(stage->kind, stage->text);
    const moduleir::Module& module = compiled->module;
    const moduleir::Id type = module.globals().front().type;
    ASSERT_EQ(module.name(type), "GlobalUniforms");
    std::uint32_t offset = 0;
    for (std::uint32_t i = 0; i < 120; ++i)
      EXPECT_EQ(module.member_decoration(type, i, spv::Decoration::Offset),
                place(program.layout.block->members[i], offset))
          << stage->text << i;
  }
}

TEST(Block, SaysWhyAUniformCannotBeAMember) {
  const struct {
    const char* vertex;
    const char* fragment;
    const char* message;
  } cases[] = {
      {"uniform vec3 u;", "uniform float u;", ""},
      {"uniform vec3 g_Color;", "uniform vec4 g_Color;",
       "conflicting GlobalUniforms member declarations for `g_Color`: `vec3` against `vec4`"},
      {"uniform float u[4];", "uniform float u[3];",
       "conflicting GlobalUniforms member declarations for `u`: `float[4]` against `float[3]`"},
      {"uniform int u;", "uniform float u;",
       "conflicting GlobalUniforms member declarations for `u`: `int` against `float`"},
      {"", "uniform bool u[2];",
       "GlobalUniforms member `u` is an array of `bool`: boolean arrays cannot be laid out (declare integers)"},
      {"", "struct Light { float range; };\nuniform Light u;", "unsupported GlobalUniforms member type `Light`"},
      {"", "const int COUNT = 2;\nuniform float u[COUNT];",
       "unresolved GlobalUniforms member array suffix `[COUNT]` of member `u` in the fragment stage (Fragment) (the "
       "bound must be a decimal integer, or a macro or combo with a decimal integer value)"},
  };
  for (const auto& each : cases) {
    const std::string vertex = each.vertex + std::string("\nvoid main() { gl_Position = CAST4(1); }");
    const std::string fragment = each.fragment + std::string("\nvoid main() { gl_FragColor = CAST4(1); }");
    EXPECT_EQ(refusal({.vertex = vertex, .fragment = fragment}), each.message);
  }
}

TEST(Block, NamesKeepTheirMeaningInTheOtherStage) {
  // `distance` is a function of GLSL, which also reserves `filter`; `u_Taken` is a variable in the vertex stage.
  const LegalProgram program = legal(R"(
float u_Taken;
void main() { gl_Position = CAST4(distance(CAST2(1), CAST2(0)) + u_Taken + filter); }
)",
                                     R"(
uniform float distance, u_Taken, filter;
void main() { gl_FragColor = CAST4(distance + u_Taken + filter); }
)");
  EXPECT_THAT(program.vertex->text, testing::HasSubstr(" + u_Taken + filter_zv)"));
  using dialect::convert::Renames;
  EXPECT_EQ(program.vertex->member_names,
            (Renames{{"distance_zv", "distance"}, {"u_Taken_1", "u_Taken"}, {"filter_zv", "filter"}}));
  EXPECT_EQ(program.fragment->member_names, (Renames{{"distance_zv", "distance"}, {"filter_zv", "filter"}}));
}

}  // namespace
}  // namespace xlat::legalize::block
