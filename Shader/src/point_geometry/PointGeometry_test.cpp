#include "point_geometry/PointGeometry.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

namespace xlat::point_geometry {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

const std::string kVertex = R"(
attribute vec3 a_Position;
uniform mat4 g_Matrix;
varying vec2 v_Size;
float zv_geometry_count;
void main() { v_Size = vec2(1); gl_Position = mul(vec4(a_Position, 1), g_Matrix); }
)";

std::string geometry(const std::string& body, const std::string& globals = "", const std::string& bound = "COUNT") {
  return "in vec4 gl_Position;\nin vec2 v_Size;\nout vec4 gl_Position;\nout vec4 v_Color;\nconst int COUNT = 2 * (3 - "
         "1);\n" +
         globals + "[maxvertexcount(" + bound + ")]\nvoid main() { PS_INPUT v; " + body + " OUT.Append(v); }";
}

std::string lowered(const std::string& geometry, const std::string& vertex = kVertex, std::uint32_t count = 4,
                    const std::string& attribute = "a_Index") {
  const auto text = lower(vertex, geometry, {"", attribute, count});
  return text ? *text : text.error().message;
}

TEST(PointGeometry, BothStagesBecomeOneText) {
  const std::string text =
      lowered(geometry("v.gl_Position = IN[(0u)].gl_Position; v.v_Color = CAST4(scale(2));",
                       "uniform mat4 g_Matrix;\nuniform float g_Own;\nfloat scale(float g_Own) { return g_Own; }\n"));
  for (const char* part :
       {"zv_geometry_Input zv_geometry_input[1];", "v.zv_geometry_position = zv_geometry_input[",
        "zv_geometry_append(v);", "uniform float g_Own;", "varying vec4 v_Color;", "int zv_geometry_count_1;",
        "return g_Own;", "zv_geometry_vs_gl_Position = mul(", "zv_geometry_wanted = clamp(int(a_Index.x), 0, 3);"})
    EXPECT_THAT(text, HasSubstr(part));
  EXPECT_EQ(text.find("uniform mat4 g_Matrix"), text.rfind("uniform mat4 g_Matrix"));
  EXPECT_THAT(text, Not(HasSubstr("maxvertexcount")));

  // Names of the stream and the input mean nothing special once they are declared.
  EXPECT_THAT(lowered(geometry("{ vec2 IN = vec2(1), OUT = IN; OUT.x = IN[1]; }")), HasSubstr("OUT.x = IN[1];"));
}

TEST(PointGeometry, SaysWhyStagesCannotBeCombined) {
  const std::string stream = "point geometry supports OUT.Append(value), not RestartStrip or other stream methods";
  const std::pair<std::string, std::string> cases[] = {
      {lowered(geometry("OUT.RestartStrip();")), stream},
      {lowered(geometry("OUT.Append();")), stream},
      {lowered(geometry("v.v_Color = CAST4(IN[1].v_Size.x);")), "point geometry input is exactly IN[0]"},
      {lowered(geometry(""), kVertex, 6), "point geometry declares 4 output vertices, caller requested 6"},
      {lowered(geometry("", "", "4 / 0")), "point geometry requires a constant maxvertexcount on main"},
      {lowered(geometry("", "[maxvertexcount(4)]")), "maxvertexcount must describe the point geometry main entry"},
      {lowered("[maxvertexcount] float a;"), "point geometry needs one maxvertexcount expression"},
      {lowered(geometry("", "out vec4 v_Color;\n")), "duplicate point geometry interface `v_Color`"},
      {lowered("in vec3 v_Size; [maxvertexcount(4)] void main() {}"),
       "geometry input `v_Size` has a different type from the vertex output"},
      {lowered("[maxvertexcount(4"), "unclosed maxvertexcount attribute"},
      {lowered(geometry("", "in float v_Other;\n")), "geometry input `v_Other` is not produced by the vertex stage"},
      {lowered(geometry("", "out vec2 v_Many[2];\n")),
       "point geometry interface `v_Many` must be a numeric scalar, vector, or matrix"},
      {lowered(geometry("", "uniform vec4 g_Matrix;\n")), "conflicting geometry uniform `g_Matrix`"},
      {lowered(geometry("", "struct PS_INPUT { vec4 a; };\n")), "PS_INPUT is the implicit geometry output record"},
      {lowered(geometry(""), kVertex + "void main() {}"), "point vertex stage needs exactly one void main() entry"},
      {lowered(geometry(""), kVertex, 4, "v_Size"),
       "point geometry output-index attribute collides with an author identifier"},
  };
  for (const auto& [text, reason] : cases) EXPECT_EQ(text, reason);
}

}  // namespace
}  // namespace xlat::point_geometry
