#version 450

layout(location = 0) in vec2 uv;
layout(set = 1, binding = 32) uniform texture2D picture;
layout(set = 1, binding = 160) uniform sampler how;
layout(location = 0) out vec4 result;

void main() { result = texture(sampler2D(picture, how), uv); }
