#version 450
#extension GL_EXT_samplerless_texture_functions : require
// The smallest depth of all samples of a texel.

layout(set = 1, binding = 32) uniform texture2DMS depth;

void main() {
  const ivec2 texel = ivec2(gl_FragCoord.xy);
  float smallest = texelFetch(depth, texel, 0).r;
  for (int i = 1; i < textureSamples(depth); ++i) smallest = min(smallest, texelFetch(depth, texel, i).r);
  gl_FragDepth = smallest;
}
