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

float luma_at(vec2 uv) { return textureLod(sampler2D(luma, bilinear), uv, 0).r; }

#ifdef KEEPS_EDGES
// There are half as many colours as texels to a side. Each of the four around a place counts as far as the texels that
// it stands for are as bright as the place itself.
vec2 chroma_at(vec2 uv, float y) {
  const vec2 size = vec2(textureSize(sampler2D(chroma, bilinear), 0)), place = uv * size - 0.5, share = fract(place);
  vec3 sum = vec3(0.0);
  for (int i = 0; i < 4; ++i) {
    const vec2 corner = vec2(i & 1, i >> 1), near = mix(1.0 - share, share, corner);
    const vec2 at = (floor(place) + corner + 0.5) / size;
    const float alike = exp2(-64.0 * abs(luma_at(at) - y)) + 1e-4;
    sum += near.x * near.y * alike * vec3(textureLod(sampler2D(chroma, bilinear), at, 0).rg, 1.0);
  }
  return sum.xy / sum.z;
}
#else
vec2 chroma_at(vec2 uv, float y) { return textureLod(sampler2D(chroma, bilinear), uv, 0).rg; }
#endif

// `scale` takes a sample to its code over the largest code.
vec3 rgb_of_planes(vec2 uv, float scale) {
  const float sampled = luma_at(uv), y = clamp((sampled * scale - y_offset) * y_scale, 0.0, 1.0);
  const vec2 c = (chroma_at(uv, sampled) * scale - chroma_offset) * chroma_scale;
  return clamp(y + vec3(r_cr * c.y, g_cb * c.x + g_cr * c.y, b_cb * c.x), 0.0, 1.0);
}

vec4 colour_at(vec2 uv);

void main() {
  const ivec2 texel = ivec2(gl_GlobalInvocationID.xy), size = imageSize(destination);
  if (any(greaterThanEqual(texel, size))) return;
  const vec2 uv = video_uv(texel, size);
  imageStore(destination, texel, colour_at(uv) * video_coverage(uv));
}
