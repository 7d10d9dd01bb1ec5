// Rows of grass against the sky, swaying a little.
#include "chance.h"

uniform float g_Time;

varying vec2 v_Place;

// One blade grows in each strip of the given width, and may lean into the next two.
float Blades(vec2 place, float strip, float tallest, float seed) {
	float cover = 0.0;
	for (int i = -2; i <= 2; ++i) {
		float root = floor(place.x / strip) + float(i);
		float tuft = 0.72 + 0.28 * sin(root * strip * 0.004 + seed);
		float up = place.y / (tallest * tuft * (0.4 + 0.6 * Chance(vec2(root, seed))));
		float lean = 3.2 * (Chance(vec2(seed, root)) - 0.5) + 0.3 * sin(g_Time * 0.8 + root * strip * 0.006);
		float middle = (root + 0.5 + lean * up * up) * strip;
		cover = max(cover, smoothstep(0.7, -0.7, abs(place.x - middle) - strip * 0.16 * (1.0 - up * up)) * step(up, 1.0));
	}
	return cover;
}

void main() {
	vec2 place = v_Place + vec2(960.0, 200.0);
	float far = max(Blades(place, 11.0, 170.0, 3.0), Blades(place, 15.0, 230.0, 8.0));
	float near = max(max(Blades(place, 19.0, 190.0, 17.0), Blades(place, 37.0, 390.0, 23.0)), smoothstep(45.0, 0.0, place.y));
	gl_FragColor = vec4(lerp(vec3(0.02, 0.05, 0.08), vec3(0.006, 0.018, 0.032), near), max(far, near));
}
