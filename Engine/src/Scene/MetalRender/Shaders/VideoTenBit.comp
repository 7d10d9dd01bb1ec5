#version 450
#extension GL_GOOGLE_include_directive : require
#include "VideoConversion.glsl"

layout(set = 2, binding = 2) uniform HdrParams {
  uint transfer;  // 0 as the display shows it, 1 PQ, 2 HLG
  float source_peak_nits, reference_white_nits;
  uint convert_gamut;
  vec4 gamut0, gamut1, gamut2;
};

// SMPTE ST 2084
const float m1 = 2610.0 / 16384.0, m2 = 2523.0 / 4096.0 * 128.0;
const float c1 = 3424.0 / 4096.0, c2 = 2413.0 / 4096.0 * 32.0, c3 = 2392.0 / 4096.0 * 32.0;

vec3 nits_of_pq(vec3 signal) {
  const vec3 p = pow(max(signal, 0.0), vec3(1.0 / m2));
  return 10000.0 * pow(max(p - c1, 0.0) / (c2 - c3 * p), vec3(1.0 / m1));
}

float pq_of_nits(float nits) {
  const float p = pow(clamp(nits / 10000.0, 0.0, 1.0), m1);
  return pow((c1 + c2 * p) / (1.0 + c3 * p), m2);
}

// BT.2100, on a display of 1000 nits
vec3 nits_of_hlg(vec3 e) {
  const vec3 scene = mix(e * e / 3.0, (exp((e - 0.55991073) / 0.17883277) + 0.28466892) / 12.0, greaterThan(e, vec3(0.5)));
  return 1000.0 * pow(max(dot(scene, vec3(0.2627, 0.6780, 0.0593)), 0.0), 0.2) * scene;
}

// BT.2390: what lies above a knee is rolled off, so that the source's peak lands on white.
float tone_mapped(float nits) {
  if (source_peak_nits <= reference_white_nits) return nits;
  const float peak = pq_of_nits(source_peak_nits), white = pq_of_nits(reference_white_nits) / peak;
  const float knee = 1.5 * white - 0.5;
  float e = clamp(pq_of_nits(nits) / peak, 0.0, 1.0);
  if (e >= knee) {
    const float t = (e - knee) / max(1.0 - knee, 1e-6), t2 = t * t, t3 = t2 * t;
    e = (2.0 * t3 - 3.0 * t2 + 1.0) * knee + (t3 - 2.0 * t2 + t) * (1.0 - knee) + (3.0 * t2 - 2.0 * t3) * white;
  }
  return nits_of_pq(vec3(e * peak)).x;
}

// Colours that BT.709 does not have lose saturation or brightness, and keep their hue.
vec3 soft_clip_gamut(vec3 light) {
  const float y = dot(light, vec3(0.2126, 0.7152, 0.0722)), lowest = min(light.r, min(light.g, light.b));
  if (lowest < 0.0) light = y > 0.0 ? y + (light - y) * (y / (y - lowest)) : vec3(0.0);
  return max(light / max(max(light.r, light.g), max(light.b, 1.0)), 0.0);
}

vec3 in_bt709(vec3 light) {
  if (convert_gamut != 0) light = vec3(dot(gamut0.xyz, light), dot(gamut1.xyz, light), dot(gamut2.xyz, light));
  return soft_clip_gamut(light);
}

vec3 srgb_of(vec3 light) {
  return mix(12.92 * light, 1.055 * pow(light, vec3(1.0 / 2.4)) - 0.055, greaterThan(light, vec3(0.0031308)));
}

vec4 colour_at(vec2 uv) {
  // The codes lie in the top ten of sixteen bits.
  vec3 rgb = rgb_of_planes(uv, 65535.0 / 65472.0);
  if (transfer != 0) {
    vec3 nits = transfer == 1 ? nits_of_pq(rgb) : nits_of_hlg(rgb);
    const float brightest = max(nits.r, max(nits.g, nits.b));
    if (brightest > 0.0) nits *= tone_mapped(brightest) / brightest;
    rgb = srgb_of(in_bt709(nits / reference_white_nits));
  } else if (convert_gamut != 0) {
    rgb = pow(in_bt709(pow(rgb, vec3(2.4))), vec3(1.0 / 2.4));
  }
  return vec4(rgb, 1.0);
}
