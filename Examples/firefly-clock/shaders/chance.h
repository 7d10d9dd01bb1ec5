// From 0 to 1, and always the same for the same place.
float Chance(vec2 place) {
	vec3 p = frac(vec3(place.x, place.y, place.x) * 0.1031);
	p += dot(p, p.yzx + 33.33);
	return frac((p.x + p.y) * p.z);
}

float Clouds(vec2 place) {
	vec2 cell = floor(place);
	vec2 t = smoothstep(vec2(0.0, 0.0), vec2(1.0, 1.0), frac(place));
	return lerp(lerp(Chance(cell), Chance(cell + vec2(1.0, 0.0)), t.x),
	            lerp(Chance(cell + vec2(0.0, 1.0)), Chance(cell + vec2(1.0, 1.0)), t.x), t.y);
}
