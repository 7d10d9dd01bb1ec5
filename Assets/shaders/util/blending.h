// How a layer's colours meet those behind it, by the number of a layer's blend mode.
// White stays white however dark the layer is, and black stays black however bright.
float burnt(float base, float top) {
	return base >= 1.0 ? 1.0 : 1.0 - min((1.0 - base) / max(top, 0.0001), 1.0);
}

float dodged(float base, float top) {
	return base <= 0.0 ? 0.0 : min(base / max(1.0 - top, 0.0001), 1.0);
}

float blendedChannel(int mode, float base, float top) {
	if (mode == 1) return min(base, top);
	if (mode == 2) return base * top;
	if (mode == 3) return burnt(base, top);
	if (mode == 4) return max(base + top - 1.0, 0.0);
	if (mode == 6) return max(base, top);
	if (mode == 7) return 1.0 - (1.0 - base) * (1.0 - top);
	if (mode == 8) return dodged(base, top);
	if (mode == 9) return min(base + top, 1.0);
	if (mode == 11) return base < 0.5 ? 2.0 * base * top : 1.0 - 2.0 * (1.0 - base) * (1.0 - top);
	if (mode == 12) return (1.0 - 2.0 * top) * base * base + 2.0 * base * top;
	if (mode == 13) return top < 0.5 ? 2.0 * base * top : 1.0 - 2.0 * (1.0 - base) * (1.0 - top);
	if (mode == 14) return top < 0.5 ? burnt(base, 2.0 * top) : dodged(base, 2.0 * top - 1.0);
	if (mode == 15) return saturate(base + 2.0 * top - 1.0);
	if (mode == 16) return top < 0.5 ? min(base, 2.0 * top) : max(base, 2.0 * top - 1.0);
	if (mode == 17) return step(1.0, base + top);
	if (mode == 18) return abs(base - top);
	if (mode == 19) return base + top - 2.0 * base * top;
	if (mode == 20) return max(base - top, 0.0);
	return top;
}

// The darker or the lighter of the two as a whole.
vec3 chosenColor(int mode, vec3 base, vec3 top) {
	float lighter = dot(top - base, vec3(0.299, 0.587, 0.114));
	return (mode == 5) == (lighter < 0.0) ? top : base;
}

vec3 blended(int mode, vec3 base, vec3 top, float amount) {
	vec3 color = mode == 5 || mode == 10 ? chosenColor(mode, base, top)
		: vec3(blendedChannel(mode, base.r, top.r), blendedChannel(mode, base.g, top.g), blendedChannel(mode, base.b, top.b));
	return lerp(base, color, amount);
}
