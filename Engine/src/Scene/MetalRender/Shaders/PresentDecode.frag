#version 450
#extension GL_GOOGLE_include_directive : require
// A picture of colours that are encoded as sRGB, for a target that takes them linear.
#include "Picture.glsl"
#include "Srgb.glsl"

void main() {
  const vec4 colour = pictureAt(uv);
  result = vec4(decodeSrgb(colour.rgb), colour.a);
}
