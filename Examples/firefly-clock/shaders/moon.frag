// The full moon, with its seas, engraved as a dial.
#include "chance.h"

varying vec2 v_Place;

float Line(float away, float halfWidth) {
	return smoothstep(halfWidth + 0.8, halfWidth - 0.8, abs(away));
}

// How far the place is from the nearest of so many rays.
float FromRays(float count) {
	float turns = atan2(v_Place.x, v_Place.y) / 6.2831853 * count;
	return (frac(turns + 0.5) - 0.5) / count * 6.2831853 * length(v_Place);
}

void main() {
	float radius = length(v_Place);
	float bulge = sqrt(saturate(1.0 - radius * radius / 90000.0));
	vec2 ground = v_Place / (130.0 + 70.0 * bulge) + 20.0;
	float seas = 0.5 * Clouds(ground * 1.6) + 0.26 * Clouds(ground * 3.7) + 0.15 * Clouds(ground * 8.3) + 0.09 * Clouds(ground * 21.0);
	vec3 color = lerp(vec3(1.0, 0.95, 0.80), vec3(0.83, 0.78, 0.68), smoothstep(0.42, 0.68, seas));
	color *= lerp(vec3(0.92, 0.84, 0.74), vec3(1.0, 1.0, 1.0), sqrt(bulge)) * (0.96 + 0.05 * Clouds(ground * 40.0));

	float ink = 0.6 * max(Line(radius - 276.0, 0.7), Line(radius - 262.0, 0.5));
	ink = max(ink, 0.7 * Line(FromRays(60.0), 0.8) * Line(radius - 269.0, 7.0));
	ink = max(ink, Line(FromRays(12.0), 3.2 - abs(radius - 240.0) * 0.2) * Line(radius - 240.0, 15.0));
	ink = max(ink, Line(FromRays(4.0), 6.0 - abs(radius - 232.0) * 0.26) * Line(radius - 232.0, 23.0));
	gl_FragColor = vec4(lerp(color, vec3(0.17, 0.16, 0.27), 0.9 * ink), smoothstep(301.0, 299.0, radius));
}
