#version 450
// A picture of colours that are encoded as sRGB, for a target that takes them linear.

layout(location = 0) in vec2 uv;
layout(set = 1, binding = 32) uniform texture2D picture;
layout(set = 1, binding = 160) uniform sampler how;
layout(location = 0) out vec4 result;

vec3 decode(vec3 c) {
  c = max(c, 0);
  return mix(c / 12.92, pow((c + 0.055) / 1.055, vec3(2.4)), greaterThan(c, vec3(0.04045)));
}

void main() {
  const vec4 colour = texture(sampler2D(picture, how), uv);
  result = vec4(decode(colour.rgb), colour.a);
}
