#version 450
#extension GL_EXT_samplerless_texture_functions : require
// Red and blue change places, and everything gets brighter by a constant.

layout(local_size_x = 16, local_size_y = 8) in;
layout(set = 2, binding = 32) uniform texture2D source;
layout(set = 2, binding = 33) uniform writeonly image2D target;
layout(set = 2, binding = 0) uniform Settings { float more; };

void main() {
  const ivec2 texel = ivec2(gl_GlobalInvocationID.xy);
  if (any(greaterThanEqual(texel, imageSize(target)))) return;
  imageStore(target, texel, texelFetch(source, texel, 0).bgra + vec4(more, more, more, 0));
}
