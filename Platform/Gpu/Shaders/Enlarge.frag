#version 450
#extension GL_EXT_samplerless_texture_functions : require
// Enlarges a picture. Sixteen texels are weighed by their distance, and distance along an edge counts for less than
// distance across it: slanted lines stay smooth instead of turning into steps, and soft areas stay soft.

layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 colour;

layout(set = 1, binding = 0) uniform Settings {
  vec2 size;   // of the picture, in texels
  float hdr;   // 1 where its values are linear and have no upper end
};
layout(set = 1, binding = 32) uniform texture2D picture;

vec4 texel(ivec2 at) { return texelFetch(picture, clamp(at, ivec2(0), ivec2(size) - 1), 0); }

// How bright a texel looks, in 0 to 1.
float brightness(vec4 c) {
  const float light = max(dot(c.rgb, vec3(0.2126, 0.7152, 0.0722)), 0);
  return hdr > 0 ? sqrt(light / (1 + light)) : light;
}

// A cubic that passes through the texels, by squared distance.
float weight(float squared) {
  const float d = sqrt(squared);
  if (d < 1) return 1 + squared * (1.5 * d - 2.5);
  if (d < 2) return 2 + d * (-4 + d * (2.5 - 0.5 * d));
  return 0;
}

void main() {
  const vec2 position = uv * size - 0.5;
  const ivec2 corner = ivec2(floor(position));
  const vec2 inside = position - corner;

  vec4 texels[16];
  float lights[16];
  for (int i = 0; i < 16; ++i) {
    texels[i] = texel(corner + ivec2(i % 4, i / 4) - 1);
    lights[i] = brightness(texels[i]);
  }

  // The edge's direction, from the slopes at the four nearest texels.
  float xx = 0, yy = 0, xy = 0;
  for (int i = 0; i < 4; ++i) {
    const int at = (1 + i / 2) * 4 + 1 + i % 2;
    const vec2 slope = vec2(lights[at + 1] - lights[at - 1], lights[at + 4] - lights[at - 4]);
    const float near = mix(1 - inside.x, inside.x, float(i % 2)) * mix(1 - inside.y, inside.y, float(i / 2));
    xx += near * slope.x * slope.x;
    yy += near * slope.y * slope.y;
    xy += near * slope.x * slope.y;
  }
  const float spread = length(vec2(xx - yy, 2 * xy));
  const float angle = 0.5 * atan(2 * xy, xx - yy);
  const vec2 across = spread > 1e-8 ? vec2(cos(angle), sin(angle)) : vec2(1, 0);
  const float certain = spread / (xx + yy + 1e-4);       // 1 for one straight edge, 0 for corners and noise
  const float along = 1 - 0.45 * certain * smoothstep(0.0005, 0.02, spread);

  vec4 sum = vec4(0);
  float total = 0;
  for (int i = 0; i < 16; ++i) {
    const vec2 away = vec2(i % 4, i / 4) - 1 - inside;
    const vec2 turned = vec2(dot(away, across), dot(away, vec2(-across.y, across.x)) * along);
    const float w = weight(dot(turned, turned));
    sum += texels[i] * w;
    total += w;
  }

  // No value that the neighbours don't have: rings around bright edges would look worse than a softer line.
  const vec4 low = min(min(texels[5], texels[6]), min(texels[9], texels[10]));
  const vec4 high = max(max(texels[5], texels[6]), max(texels[9], texels[10]));
  colour = clamp(sum / total, low, high);
}
