// How a layer's colours meet those behind it, by the number of a layer's blend mode.
float blendedChannel(int mode, float base, float top) {
	if (mode == 1) return min(base, top);
	if (mode == 2) return base * top;
	if (mode == 3) return top <= 0.0 ? 0.0 : 1.0 - min((1.0 - base) / top, 1.0);
	if (mode == 4) return max(base + top - 1.0, 0.0);
	if (mode == 6) return max(base, top);
	if (mode == 7) return 1.0 - (1.0 - base) * (1.0 - top);
	if (mode == 8) return top >= 1.0 ? 1.0 : min(base / (1.0 - top), 1.0);
	if (mode == 9) return min(base + top, 1.0);
	if (mode == 11) return base < 0.5 ? 2.0 * base * top : 1.0 - 2.0 * (1.0 - base) * (1.0 - top);
	if (mode == 12) return (1.0 - 2.0 * top) * base * base + 2.0 * base * top;
	if (mode == 13) return top < 0.5 ? 2.0 * base * top : 1.0 - 2.0 * (1.0 - base) * (1.0 - top);
	if (mode == 15) return saturate(base + 2.0 * top - 1.0);
	if (mode == 18) return abs(base - top);
	if (mode == 19) return base + top - 2.0 * base * top;
	if (mode == 20) return max(base - top, 0.0);
	return top;
}

vec3 blended(int mode, vec3 base, vec3 top, float amount) {
	vec3 color = vec3(blendedChannel(mode, base.r, top.r), blendedChannel(mode, base.g, top.g), blendedChannel(mode, base.b, top.b));
	return lerp(base, color, amount);
}
