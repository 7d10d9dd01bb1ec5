#version 450
#extension GL_GOOGLE_include_directive : require
// One direction of a Gaussian blur.
#include "Picture.glsl"

layout(set = 1, binding = 0) uniform BlurParams {
  vec4 weights[3];  // ten of them, from the middle outwards; an array of floats would have gaps
  vec2 stride;
};

void main() {
  vec3 sum = weights[0].x * pictureAt(uv).rgb;
  for (int k = 1; k < 10; ++k) sum += weights[k / 4][k % 4] * (pictureAt(uv + k * stride).rgb + pictureAt(uv - k * stride).rgb);
  result = vec4(sum, 1);
}
