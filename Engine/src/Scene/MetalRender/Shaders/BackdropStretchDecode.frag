#version 450
#extension GL_GOOGLE_include_directive : require
// Colours that are encoded as sRGB, for a target that takes them linear.
#include "BackdropStretch.glsl"

void main() { result = vec4(decodeSrgb(backdropColour()), 1); }
