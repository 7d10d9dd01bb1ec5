#version 450
#extension GL_GOOGLE_include_directive : require
// The average of all that one pixel of a smaller picture covers.
#include "Picture.glsl"

layout(set = 1, binding = 0) uniform ReduceParams {
  vec2 inverseSize;  // of the smaller picture
  uvec2 taps;
};

void main() {
  vec3 sum = vec3(0);
  for (uint j = 0; j < taps.y; ++j) {
    for (uint i = 0; i < taps.x; ++i) sum += pictureAt(uv + ((vec2(i, j) + 0.5) / vec2(taps) - 0.5) * inverseSize).rgb;
  }
  result = vec4(sum / float(taps.x * taps.y), 1);
}
