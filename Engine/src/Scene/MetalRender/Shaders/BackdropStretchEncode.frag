#version 450
#extension GL_GOOGLE_include_directive : require
// Linear colours, for a target that takes them encoded as sRGB.
#include "BackdropStretch.glsl"

void main() { result = vec4(clamp(encodeSrgb(backdropColour()) + backdropDither(), 0, 1), 1); }
