#include "backend/MslBackend.h"

#include "SideBySide/SideBySide.h"
#include "backend/ShaderLanguage.h"
#include "reflect/ModuleReflector.h"

namespace xlat::backend {
namespace {

constexpr std::string_view kText = R"(#version 450
precision highp float;

layout(set = 0, binding = 0) uniform texture2D g_Texture0;
layout(set = 0, binding = 1) uniform texture2D g_Texture1;
layout(set = 0, binding = 3) uniform sampler _we_Sampler_g_Texture0;
layout(set = 0, binding = 4) uniform sampler _we_Sampler_g_Texture1;

layout(std140, set = 0, binding = 2) uniform GlobalUniforms {
    float g_Time;
    float g_Speed;
    vec2 g_Scale;
    vec4 g_Tint;
    vec4 g_Weights[8];
};

layout(location = 0) in vec2 v_TexCoord;
layout(location = 0) out vec4 _we_FragColor;

vec2 wave(vec2 uv, float strength) {
    return uv + vec2(sin(uv.y * g_Scale.x + g_Time * g_Speed), cos(uv.x * g_Scale.y)) * strength;
}

void main() {
    float mask = texture(sampler2D(g_Texture1, _we_Sampler_g_Texture1), v_TexCoord).r;
    vec4 sum = vec4(0.0);
    for (int i = 0; i < 8; ++i) {
        vec2 uv = wave(v_TexCoord, mask * g_Weights[i].x);
        sum += texture(sampler2D(g_Texture0, _we_Sampler_g_Texture0), uv) * g_Weights[i].y;
    }
    if (mask < 0.01) sum = texture(sampler2D(g_Texture0, _we_Sampler_g_Texture0), v_TexCoord);
    _we_FragColor = vec4(sum.rgb * g_Tint.rgb, sum.a * g_Tint.a);
}
)";

// A whole stage, with its slots, edits, checks and reflection, against the library's three steps alone.
SIDE_BY_SIDE("translate-back") {
  constexpr auto kind = request::StageKind::Fragment;
  const std::vector<language::MetalSlot> slots = {{0, 0, 0}, {0, 1, 1}, {0, 2, 0}, {0, 3, 0}, {0, 4, 1}};
  constexpr int kStages = 50;
  side_by_side::compare(
      [&] {
        for (int i = 0; i < kStages; ++i) {
          const auto stage = compile_glsl(kind, kText);
          side_by_side::keep(reflect::reflect_module(kind, stage->module, {}));
        }
      },
      [&] {
        for (int i = 0; i < kStages; ++i) {
          const auto compiled = language::compile(kind, kText);
          side_by_side::keep(language::validate(compiled.spirv));
          side_by_side::keep(language::write_metal(kind, compiled.spirv, slots));
        }
      });
}

}  // namespace
}  // namespace xlat::backend
