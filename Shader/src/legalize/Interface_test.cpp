#include "legalize/Interface.h"

#include "legalize/TestProgram.h"

namespace xlat::legalize::interface {
namespace {

using ::testing::HasSubstr;

TEST(Interface, StagesAgreeOnATypeThatTheCodeOfBothCanLiveWith) {
  const struct {
    const char* vertex;
    const char* vertex_code;
    const char* fragment;
    const char* fragment_code;
    const char* agreed;  // or the refusal
  } cases[] = {
      {"vec4 v", "v.xy = CAST2(1);", "vec2 v", "v.xyxy", "vec2"},
      {"vec4 v", "v = CAST4(1);", "vec2 v", "v.xyxy", "vec2"},
      {"vec2 v", "v = CAST2(1);", "vec4 v", "v.xyxy", "vec2"},
      {"vec3 v", "v = CAST3(1);", "vec2 v", "v.zzzz", "vec3"},
      {"vec2 v[2]", "v[0] = v[1] = CAST2(1);", "vec2 v[2]", "v[1].xyxy", "vec2"},
      {"vec4 v", "v.xyz = CAST3(1);", "vec2 v", "v.xyxy",
       "cross-stage varying `v` type mismatch: vertex outputs vec4 but fragment inputs vec2"},
      {"vec2 v", "v = CAST2(1);", "vec4 v", "v",
       "cross-stage varying `v` type mismatch: vertex outputs vec2 but fragment inputs vec4"},
      {"int v", "v = 1;", "float v", "CAST4(v)",
       "cross-stage varying `v` type mismatch: vertex outputs int but fragment inputs float"},
      {"vec2 v[2]", "v[0] = CAST2(1);", "vec2 v[3]", "v[1].xyxy",
       "cross-stage varying `v` array bound mismatch: vertex outputs vec2[2] but fragment inputs vec2[3]"},
      {"vec2 v[2]", "v[0] = CAST2(1);", "vec2 v", "v.xyxy",
       "cross-stage varying `v` array bound mismatch: vertex outputs vec2[2] but fragment inputs vec2 (not an array)"},
      {"vec2 v", "v = CAST2(1);", "vec2 v;\nvarying vec3 v", "v.xyxy",
       "cross-stage varying `v` is declared twice in the fragment stage"},
      {"vec2 v[1 + 1]", "v[0] = CAST2(1);", "vec2 v[2]", "v[1].xyxy",
       "unsupported stage-interface array bound `[1 + 1]` on `v` in the vertex stage: an interface array is sized by a "
       "positive decimal integer literal, or by a macro whose value at that declaration is one"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(std::string(each.vertex) + " to " + each.fragment);
    const std::string vertex =
        "varying " + std::string(each.vertex) + ";\nvoid main() { gl_Position = CAST4(1); " + each.vertex_code + " }";
    const std::string fragment =
        "varying " + std::string(each.fragment) + ";\nvoid main() { gl_FragColor = " + each.fragment_code + "; }";
    const auto program = legalize({.vertex = vertex, .fragment = fragment});
    if (!program) {
      EXPECT_EQ(program.error().message(), each.agreed);
      continue;
    }
    EXPECT_EQ(complaint(*program), "");
    EXPECT_THAT(program->vertex->text, HasSubstr("layout(location = 0) out " + std::string(each.agreed) + " v"));
    EXPECT_THAT(program->fragment->text, HasSubstr("layout(location = 0) in " + std::string(each.agreed) + " v"));
  }
}

TEST(Interface, WhatTheVertexStageNeverWritesIsZero) {
  const LegalProgram program = legal(R"(
varying vec4 v_Unread, v_Read;
float v_Taken;
void main() { gl_Position = v_Read = CAST4(v_Taken); v_Unread = CAST4(0); }
)",
                                     R"(
varying vec2 v_Missing;
varying vec4 v_Read;
varying float v_Taken, v_List[2];
varying int v_Count;
varying mat3 v_Turn;
void main() { gl_FragColor = v_Read * v_Taken * v_List[1] * v_Count * v_Turn[0].x * v_Missing.x; }
)");
  for (const char* line :
       {"layout(location = 0) out vec2 v_Missing;\n", "layout(location = 1) out vec4 v_Read;\n",
        "layout(location = 2) out float _we_out_v_Taken;\n", "layout(location = 3) out float v_List[2];\n",
        "layout(location = 5) flat out int v_Count;\n", "layout(location = 6) out mat3 v_Turn;\n",
        "layout(location = 9) out vec4 v_Unread;\n", "v_Missing = vec2(0.0);\n", "_we_out_v_Taken = 0.0;\n",
        "v_List = float[2](0.0, 0.0);\n", "v_Count = int(0);\n", "v_Turn = mat3(0);\n"})
    EXPECT_THAT(program.vertex->text, HasSubstr(line));
  ASSERT_EQ(program.layout.varyings.size(), 7u);
  EXPECT_EQ(program.layout.varyings[2].vertex_name, "_we_out_v_Taken");
  EXPECT_FALSE(program.layout.varyings.back().in_fragment);
}

TEST(Interface, TheGpuCarries124ComponentsFromStageToStage) {
  const std::string vertex = "void main() { gl_Position = CAST4(0); }";
  const auto fragment = [](const char* last) {
    return "varying vec4 v_Many[28];\nvarying vec3 v_Few[" + std::string(last) +
           "];\nvoid main() { gl_FragColor = v_Many[27] * v_Few[1].x; }";
  };
  legal(vertex, fragment("4"));  // 112 and 12

  const std::string too_many = fragment("4];\nvarying float v_One[1");
  const auto refused = legalize({.vertex = vertex, .fragment = too_many});
  ASSERT_FALSE(refused);
  EXPECT_TRUE(std::holds_alternative<error::Limit>(refused.error().kind));
  EXPECT_EQ(refused.error().message(),
            "the fragment stage declares 125 components of stage-to-stage varyings, above the limit of 124 (the "
            "addition of `v_One` crossed it)");
}

TEST(Interface, HostsBindNoMoreThan32VertexInputs) {
  const std::string_view fragment = "void main() { gl_FragColor = CAST4(1); }";
  const auto vertex = [](const char* count) {
    return "attribute mat4 a_Turn;\nattribute vec4 a_Many[" + std::string(count) +
           "];\nvoid main() { gl_Position = mul(a_Many[2], a_Turn); }";
  };
  const LegalProgram program = legal(vertex("28"), fragment);
  ASSERT_EQ(program.layout.inputs.size(), 2u);
  EXPECT_EQ(program.layout.inputs[1].location, 4u);
  EXPECT_EQ(refusal({.vertex = vertex("29"), .fragment = fragment}),
            "interface location 32 of `a_Many` in the vertex stage is above the highest location 31");
}

}  // namespace
}  // namespace xlat::legalize::interface
