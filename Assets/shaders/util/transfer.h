// Between the encoded colours that pictures are stored in and linear light.
vec3 toLinear(vec3 color) {
	color = max(color, CAST3(0.0));
	return lerp(color / 12.92, pow((color + 0.055) / 1.055, CAST3(2.4)), step(CAST3(0.04045), color));
}

vec3 toEncoded(vec3 color) {
	color = max(color, CAST3(0.0));
	return lerp(color * 12.92, 1.055 * pow(color, CAST3(1.0 / 2.4)) - 0.055, step(CAST3(0.0031308), color));
}
