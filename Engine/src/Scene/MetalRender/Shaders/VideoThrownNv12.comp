#version 450
#extension GL_GOOGLE_include_directive : require
#define KEEPS_EDGES
#include "VideoConversion.glsl"

vec4 colour_at(vec2 uv) { return vec4(rgb_of_planes(uv, 1.0), 1.0); }
