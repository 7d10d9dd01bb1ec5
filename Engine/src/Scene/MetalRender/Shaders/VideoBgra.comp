#version 450
#extension GL_GOOGLE_include_directive : require
#include "VideoConversion.glsl"

vec4 colour_at(vec2 uv) { return textureLod(sampler2D(luma, bilinear), uv, 0); }
