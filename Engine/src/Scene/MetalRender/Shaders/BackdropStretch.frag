#version 450
#extension GL_GOOGLE_include_directive : require
// Encoded colours, for a target that takes them so.
#include "BackdropStretch.glsl"

void main() { result = vec4(clamp(backdropColour() + backdropDither(), 0, 1), 1); }
