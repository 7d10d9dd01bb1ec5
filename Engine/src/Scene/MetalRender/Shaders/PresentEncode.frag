#version 450
// A picture of linear colours, for a target that takes them encoded as sRGB.

layout(location = 0) in vec2 uv;
layout(set = 1, binding = 32) uniform texture2D picture;
layout(set = 1, binding = 160) uniform sampler how;
layout(location = 0) out vec4 result;

vec3 encode(vec3 c) {
  c = clamp(c, 0, 1);
  return mix(12.92 * c, 1.055 * pow(c, vec3(1 / 2.4)) - 0.055, greaterThan(c, vec3(0.0031308)));
}

void main() {
  const vec4 colour = texture(sampler2D(picture, how), uv);
  result = vec4(encode(colour.rgb), colour.a);
}
