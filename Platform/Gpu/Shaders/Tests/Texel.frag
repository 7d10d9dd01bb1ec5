#version 450
#extension GL_EXT_samplerless_texture_functions : require
// The texel under the fragment, as it is.

layout(set = 1, binding = 32) uniform texture2D picture;
layout(location = 0) out vec4 result;

void main() { result = texelFetch(picture, ivec2(gl_FragCoord.xy), 0); }
