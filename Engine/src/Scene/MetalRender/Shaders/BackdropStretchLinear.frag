#version 450
#extension GL_GOOGLE_include_directive : require
// Linear colours, for a target that takes them so.
#include "BackdropStretch.glsl"

void main() { result = vec4(max(backdropColour(), 0), 1); }
