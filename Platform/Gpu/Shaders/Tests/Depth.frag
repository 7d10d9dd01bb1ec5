#version 450
// Depth as a colour, twice: plainly read, and compared with a value by the sampler.

layout(location = 0) in vec2 uv;
layout(set = 1, binding = 32) uniform texture2D depth;
layout(set = 1, binding = 160) uniform sampler plain;
layout(set = 1, binding = 161) uniform samplerShadow comparing;
layout(location = 0) out vec4 result;

void main() {
  result = vec4(texture(sampler2D(depth, plain), uv).r, texture(sampler2DShadow(depth, comparing), vec3(uv, 0.5)), 0, 1);
}
