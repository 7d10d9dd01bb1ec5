// Hills under the evening sky, and the same once more in the water.
#include "water.h"

float Ridge(float x, float seed) {
	return Noise(vec2(x, seed)) * 0.62 + Noise(vec2(x * 2.7, seed)) * 0.27 + Noise(vec2(x * 8.0, seed)) * 0.11;
}

float Below(float height, float line) {
	return smoothstep(line + 1.2, line - 1.2, height);
}

// What stands so high above the far shore.
vec3 View(float x, float height) {
	float up = height / 470.0;
	vec3 color = lerp(vec3(0.30, 0.22, 0.44), vec3(0.035, 0.06, 0.19), smoothstep(0.1, 1.1, up));
	float west = exp(-pow(abs(x - 620.0) / 900.0, 2.0));
	color = lerp(color, vec3(0.98, 0.55, 0.40), exp(-max(up - 0.12, 0.0) * 4.6) * (0.3 + 0.7 * west));
	float cloud = Noise(vec2(x * 0.0021 + g_Time * 0.01, up * 13.0)) * Noise(vec2(x * 0.005, up * 29.0));
	color += vec3(0.30, 0.13, 0.12) * smoothstep(0.25, 0.8, cloud) * smoothstep(0.9, 0.3, up) * west;

	vec2 cell = floor(vec2(x, height) / 26.0);
	vec2 star = (cell + 0.2 + 0.6 * vec2(Hash(cell), Hash(cell + 7.0))) * 26.0 - vec2(x, height);
	color += smoothstep(2.1, 0.0, length(star)) * pow(Hash(cell + 3.0), 9.0) * smoothstep(0.4, 0.9, up);

	vec2 moon = vec2(x - 1440.0, height - 330.0);
	color += vec3(0.16, 0.17, 0.24) * exp(-length(moon) / 95.0);
	color = lerp(color, vec3(1.0, 0.96, 0.86), Below(length(moon), 34.0) * Below(30.0, length(moon - vec2(14.0, 9.0))));

	float sides = pow(abs(x - 760.0) / 1000.0, 1.5);
	color = lerp(color, vec3(0.33, 0.23, 0.40), 0.9 * Below(height, 20.0 + (80.0 + 130.0 * sides) * Ridge(x * 0.0034, 3.0)));
	color = lerp(color, vec3(0.15, 0.13, 0.29), Below(height, (30.0 + 150.0 * sides) * Ridge(x * 0.0045, 11.0)));
	float tree = floor(x / 13.0);
	float crown = (1.0 - abs(2.0 * frac(x / 13.0) - 1.0)) * (8.0 + 26.0 * Hash(vec2(tree, 1.0)));
	color = lerp(color, vec3(0.04, 0.055, 0.13), Below(height, 3.0 + sides * (crown + 46.0 * Noise(vec2(x * 0.011, 5.0)))));
	return color + vec3(0.13, 0.09, 0.13) * exp(-height / 16.0);
}

void main() {
	float near = saturate((SHORE - v_Place.y) / SHORE);
	float wave = near > 0.0 ? Wave(v_Place) : 0.0;
	vec3 color = View(v_Place.x + wave * 46.0 * near, abs(abs(v_Place.y - SHORE) + wave * 60.0 * near));
	if (near > 0.0) color = color * lerp(0.80, 0.52, near) + vec3(0.010, 0.022, 0.045) * (1.0 + wave * near);
	gl_FragColor = vec4(color + (Hash(v_Place) - 0.5) / 255.0, 1.0);
}
