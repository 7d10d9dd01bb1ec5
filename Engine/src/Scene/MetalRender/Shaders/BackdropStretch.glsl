// The small blurred picture, drawn out over the surface.
#include "Picture.glsl"
#include "Srgb.glsl"

layout(set = 1, binding = 0) uniform StretchParams {
  vec2 imageSize;
  float brightness;
};

// A cubic B-spline over sixteen pixels, of which each smooth read gives four. A plain enlargement would show creases.
vec3 backdropColour() {
  const vec2 position = uv * imageSize - 0.5, base = floor(position), f = position - base;
  const vec2 w0 = (1 - f) * (1 - f) * (1 - f) / 6;
  const vec2 w1 = ((3 * f - 6) * f * f + 4) / 6;
  const vec2 w3 = f * f * f / 6;
  const vec2 g0 = w0 + w1, g1 = 1 - g0;
  const vec2 h0 = (base + w1 / g0 - 0.5) / imageSize, h1 = (base + w3 / g1 + 1.5) / imageSize;
  const vec3 upper = g0.x * pictureAt(h0).rgb + g1.x * pictureAt(vec2(h1.x, h0.y)).rgb;
  const vec3 lower = g0.x * pictureAt(vec2(h0.x, h1.y)).rgb + g1.x * pictureAt(h1).rgb;
  return brightness * (g0.y * upper + g1.y * lower);
}

// Less than half a step of eight bits, in a pattern that keeps slow gradients from showing rings. Its rows are
// 0 8 2 10, 12 4 14 6, 3 11 1 9 and 15 7 13 5.
float backdropDither() {
  const uint y = uint(gl_FragCoord.y), mixed = uint(gl_FragCoord.x) ^ y;
  const uint value = (mixed & 1) << 3 | (y & 1) << 2 | (mixed & 2) | (y & 2) >> 1;
  return ((float(value) + 0.5) / 16 - 0.5) / 255;
}
