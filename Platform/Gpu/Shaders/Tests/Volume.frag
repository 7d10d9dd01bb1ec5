#version 450

layout(location = 0) in vec2 uv;
layout(set = 1, binding = 32) uniform texture3D volume;
layout(set = 1, binding = 160) uniform sampler how;
layout(set = 1, binding = 0) uniform Where { float depth; };
layout(location = 0) out vec4 result;

void main() { result = texture(sampler3D(volume, how), vec3(uv, depth)); }
