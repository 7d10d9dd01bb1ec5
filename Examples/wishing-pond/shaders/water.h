uniform float g_Time;

varying vec2 v_TexCoord;
varying vec2 v_Place;

#define SHORE 610.0

float Hash(vec2 p) {
	vec3 q = frac(vec3(p.x, p.y, p.x) * 0.1031);
	q += dot(q, q.yzx + 33.33);
	return frac((q.x + q.y) * q.z);
}

float Noise(vec2 p) {
	vec2 cell = floor(p);
	vec2 f = frac(p);
	f = f * f * (3.0 - 2.0 * f);
	return lerp(lerp(Hash(cell), Hash(cell + vec2(1.0, 0.0)), f.x),
	            lerp(Hash(cell + vec2(0.0, 1.0)), Hash(cell + vec2(1.0, 1.0)), f.x), f.y);
}

// The slope of the water, from -1 to 1. Waves look shorter the farther away they are.
float Wave(vec2 place) {
	float depth = 1.0 / (0.16 + max(SHORE - place.y, 0.0) / SHORE);
	vec2 water = vec2((place.x - 960.0) * depth * 0.0022, depth * 30.0);
	return Noise(water + vec2(g_Time * 0.11, g_Time * 0.5)) + Noise(water * 2.1 - vec2(g_Time * 0.17, g_Time * 0.4)) - 1.0;
}
