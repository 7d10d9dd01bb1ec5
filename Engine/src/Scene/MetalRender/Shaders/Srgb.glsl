vec3 encodeSrgb(vec3 c) {
  c = clamp(c, 0, 1);
  return mix(12.92 * c, 1.055 * pow(c, vec3(1 / 2.4)) - 0.055, greaterThan(c, vec3(0.0031308)));
}

vec3 decodeSrgb(vec3 c) {
  c = max(c, 0);
  return mix(c / 12.92, pow((c + 0.055) / 1.055, vec3(2.4)), greaterThan(c, vec3(0.04045)));
}
