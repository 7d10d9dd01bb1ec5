// What the three conversions of a video picture share. One thread writes one texel of the picture as it is displayed.

layout(local_size_x = 16, local_size_y = 16) in;

layout(set = 2, binding = 32) uniform texture2D luma;  // or the whole picture
layout(set = 2, binding = 33) uniform texture2D chroma;
layout(set = 2, binding = 34, rgba8) uniform writeonly image2D destination;
layout(set = 2, binding = 160) uniform sampler bilinear;

layout(set = 2, binding = 0) uniform YuvColorParams {
  float y_offset, y_scale, chroma_offset, chroma_scale;
  float r_cr, g_cb, g_cr, b_cb;
};

layout(set = 2, binding = 1) uniform VideoTransform {
  vec4 matrix;
  vec2 offset;
};

vec2 video_uv(ivec2 texel, ivec2 size) {
  const vec2 place = (vec2(texel) + 0.5) / vec2(size);
  return vec2(dot(matrix.xy, place), dot(matrix.zw, place)) + offset;
}

// A picture that stands at a slant leaves the corners transparent.
float video_coverage(vec2 uv) {
  const bool slanted = abs(matrix.x * matrix.y) > 1e-6 || abs(matrix.z * matrix.w) > 1e-6;
  return slanted && uv != clamp(uv, 0.0, 1.0) ? 0.0 : 1.0;
}

// `scale` takes a sample to its code over the largest code.
vec3 rgb_of_planes(vec2 uv, float scale) {
  const float y = clamp((textureLod(sampler2D(luma, bilinear), uv, 0).r * scale - y_offset) * y_scale, 0.0, 1.0);
  const vec2 c = (textureLod(sampler2D(chroma, bilinear), uv, 0).rg * scale - chroma_offset) * chroma_scale;
  return clamp(y + vec3(r_cr * c.y, g_cb * c.x + g_cr * c.y, b_cb * c.x), 0.0, 1.0);
}

vec4 colour_at(vec2 uv);

void main() {
  const ivec2 texel = ivec2(gl_GlobalInvocationID.xy), size = imageSize(destination);
  if (any(greaterThanEqual(texel, size))) return;
  const vec2 uv = video_uv(texel, size);
  imageStore(destination, texel, colour_at(uv) * video_coverage(uv));
}
