// The sky after sunset, its stars, the light around the moon, and three rows of hills in the haze.
#include "chance.h"

varying vec2 v_Place;

float Hill(vec2 place, float height, float seed) {
	float x = place.x / 1000.0 + seed;
	float ridge = height + 46.0 * sin(x * 2.6) + 22.0 * sin(x * 6.1 + seed) + 7.0 * sin(x * 15.0);
	return smoothstep(1.0, -1.0, place.y - ridge);
}

void main() {
	vec2 place = v_Place + vec2(960.0, 540.0);
	float height = place.y / 1080.0;
	vec3 color = lerp(vec3(0.13, 0.17, 0.36), vec3(0.015, 0.03, 0.11), smoothstep(0.25, 1.05, height));
	color += vec3(0.72, 0.30, 0.14) * exp(-length((place - vec2(260.0, 250.0)) / vec2(900.0, 170.0)));

	float fromMoon = length(place - vec2(1180.0, 640.0));
	color += vec3(0.42, 0.38, 0.30) * exp((300.0 - fromMoon) / 45.0) * 0.5;
	color += vec3(0.16, 0.19, 0.24) * exp((300.0 - fromMoon) / 260.0);

	vec2 cell = floor(place / 40.0);
	vec2 star = (cell + 0.1 + 0.8 * vec2(Chance(cell + 7.0), Chance(cell + 31.0))) * 40.0;
	float brightness = pow(Chance(cell), 7.0) * smoothstep(0.35, 0.8, height) * smoothstep(330.0, 560.0, fromMoon);
	color += vec3(0.9, 0.92, 1.0) * brightness * smoothstep(2.4, 0.2, length(place - star)) * 1.5;

	color = lerp(color, lerp(vec3(0.10, 0.12, 0.26), color, 0.4), Hill(place, 310.0, 0.4));
	color = lerp(color, lerp(vec3(0.12, 0.16, 0.27), vec3(0.06, 0.09, 0.19), saturate(place.y / 150.0 - 0.8)), Hill(place, 245.0, 2.3));
	color = lerp(color, lerp(vec3(0.07, 0.13, 0.17), vec3(0.03, 0.065, 0.12), saturate(place.y / 200.0)), Hill(place, 170.0, 4.9));
	gl_FragColor = vec4(color + (Chance(place) - 0.5) / 255.0, 1.0);
}
