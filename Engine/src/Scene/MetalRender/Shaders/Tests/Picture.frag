#version 450

layout(set = 1, binding = 0) uniform GlobalUniforms {
  mat4 g_ModelViewProjectionMatrix;
  vec4 g_Color4;
};
layout(location = 0) in vec2 uv;
layout(set = 1, binding = 32) uniform texture2D g_Texture0;
layout(set = 1, binding = 160) uniform sampler _we_Sampler_g_Texture0;
layout(location = 0) out vec4 result;

void main() { result = texture(sampler2D(g_Texture0, _we_Sampler_g_Texture0), uv) * g_Color4; }
