// The night: stars, haze above the horizon, and hills.
#include "noise.h"
#include "util/eye.h"

varying vec3 v_Place;

void main() {
	vec3 way = -TowardsEye(v_Place);
	vec2 bearing = vec2(atan2(way.x, -way.z), way.y);
	vec3 color = mix(vec3(0.16, 0.24, 0.4), vec3(0.02, 0.04, 0.12), sqrt(saturate(way.y * 2.0)));
	vec2 cell = floor(bearing * 70.0);
	vec2 fromStar = bearing * 70.0 - cell - 0.2 - 0.6 * vec2(Chance(cell + 3.0), Chance(cell + 11.0));
	color += pow(Chance(cell), 14.0) * saturate(1.0 - 7.0 * length(fromStar)) * 1.4;
	float ridge = 0.005 + 0.05 * Noise(vec2(bearing.x * 9.0, 0.0)) + 0.012 * Noise(vec2(bearing.x * 37.0, 5.0));
	gl_FragColor = vec4(mix(vec3(0.04, 0.065, 0.13), color, smoothstep(ridge, ridge + 0.003, way.y)), 1.0);
}
