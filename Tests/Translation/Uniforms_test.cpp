// Numbers from the host arrive in a shader as the types that its author declared, wherever the uniform block keeps them
// in another form.
#include <gtest/gtest.h>

#include "Tests/Translation/Effect.h"

namespace translation {
namespace {

constexpr std::string_view kVertex = R"(
attribute vec3 a_Position;
attribute vec2 a_TexCoord;
uniform vec3 u_Shared;
varying vec2 v_TexCoord;
varying float v_Sum;
void main() {
	gl_Position = vec4(a_Position, 1.0);
	v_TexCoord = a_TexCoord;
	v_Sum = u_Shared.x + u_Shared.y + u_Shared.z;
}
)";

TEST(Uniforms, ReadAsTheirAuthorDeclaredThem) {
  const struct {
    const char* declared;
    std::vector<float> numbers;  // as the host writes them
    const char* expression;
    Colour expected;
  } cases[] = {
      {"uniform float u[3];",
       {0.1f, 0.2f, 0.3f},
       "float4(u[0], u[1], u[int(v_TexCoord.x) + 2], 1)",
       {0.1f, 0.2f, 0.3f, 1}},
      {"uniform float u[3];\nfloat sum(float all[3]) { return all[0] + all[1] + all[2]; }",
       {0.1f, 0.2f, 0.3f},
       "float4(sum(u), 0, 0, 1)",
       {0.6f, 0, 0, 1}},
      {"uniform vec2 u[2];", {0.1f, 0.2f, 0.3f, 0.4f}, "float4(u[0], u[1].y, u[1].x)", {0.1f, 0.2f, 0.4f, 0.3f}},
      {"uniform vec3 u[2];\nfloat3 last() { vec3 all[2] = u; return all[1]; }",
       {0, 0, 0, 0.3f, 0.4f, 0.5f},
       "float4(last(), 1)",
       {0.3f, 0.4f, 0.5f, 1}},
      {"uniform vec4 u[2];", {0, 0, 0, 0, 0.3f, 0.4f, 0.5f, 0.6f}, "u[1]", {0.3f, 0.4f, 0.5f, 0.6f}},
      {"uniform int u;", {3}, "float4(u == 3 ? 0.5 : 0, u / 2 * 0.1, 0, 1)", {0.5f, 0.1f, 0, 1}},
      {"uniform uint u;", {3}, "float4((u << 1u) * 0.1, 0, 0, 1)", {0.6f, 0, 0, 1}},
      {"uniform int3 u;", {1, 2, 3}, "float4(float3(u) * 0.1, u.z * 0.2)", {0.1f, 0.2f, 0.3f, 0.6f}},
      {"uniform int u[2];\nint sum(int all[2]) { return all[0] + all[1]; }",
       {3, 5},
       "float4(u[0] / 10.0, u[1] / 10.0, sum(u) / 10.0, 1)",
       {0.3f, 0.5f, 0.8f, 1}},
      {"uniform int2 u[2];", {1, 2, 3, 4}, "float4(u[1].y, u[0].x, u[1][0], 10) * 0.1", {0.4f, 0.1f, 0.3f, 1}},
      {"uniform ivec4 u[2];", {0, 0, 0, 0, 1, 2, 3, 4}, "float4(u[1]) * 0.1", {0.1f, 0.2f, 0.3f, 0.4f}},
      {"uniform bool u;", {1}, "u ? float4(0.5, 0, 0, 1) : CAST4(1)", {0.5f, 0, 0, 1}},
      {"uniform bool u;", {0}, "float4(!u && v_TexCoord.x < 2.0 ? 0.5 : 0.0, 0, 0, 1)", {0.5f, 0, 0, 1}},
      {"uniform mat2 u;",
       {0.1f, 0.2f, 0, 0, 0.3f, 0.4f, 0, 0},
       "float4(mul(float2(1, 0), u), u[1])",
       {0.1f, 0.2f, 0.3f, 0.4f}},
      {"uniform mat2 u[2];",
       {0, 0, 0, 0, 0, 0, 0, 0, 0.1f, 0.2f, 0, 0, 0.3f, 0.4f, 0, 0},
       "float4(mul(float2(0, 1), u[1]), u[1][0])",
       {0.3f, 0.4f, 0.1f, 0.2f}},
      {"uniform mat4 u;",
       {0, 0.2f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0.1f, 0, 0, 0.4f},
       "mul(float4(1, 0, 0, 1), u)",
       {0.1f, 0.2f, 0, 0.4f}},
      {"uniform vec3 u;\nuniform float g_After;", {0.1f, 0.2f, 0.3f}, "float4(u, g_After + 1)", {0.1f, 0.2f, 0.3f, 1}},
      // The vertex stage declares three components.
      {"uniform vec2 u_Shared;\nuniform float u;", {0.1f}, "float4(u_Shared * 2, u, v_Sum)", {0.2f, 0.4f, 0.1f, 0.6f}},
  };
  const auto device = gpu::systemDevice();
  for (const auto& each : cases) {
    SCOPED_TRACE(each.declared);
    Effect effect(device, kVertex,
                  std::string(each.declared) +
                      "\nvarying vec2 v_TexCoord;\nvarying float v_Sum;\nvoid main() { gl_FragColor = " +
                      each.expression + "; }\n");
    effect.set("u_Shared", {0.1f, 0.2f, 0.3f});
    effect.set("u", each.numbers);
    const Picture drawn = effect.draw(1, 1);
    for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(drawn.at(0, 0)[i], each.expected[i], 1e-3f) << i;
  }
}

}  // namespace
}  // namespace translation
