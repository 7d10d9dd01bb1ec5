#version 450
#extension GL_GOOGLE_include_directive : require
// A picture of linear colours, for a target that takes them encoded as sRGB.
#include "Picture.glsl"
#include "Srgb.glsl"

void main() {
  const vec4 colour = pictureAt(uv);
  result = vec4(encodeSrgb(colour.rgb), colour.a);
}
