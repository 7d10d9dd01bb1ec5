float Chance(vec2 cell) {
	vec2 p = frac(cell * vec2(0.7548777, 0.5698403)) * 37.0 + vec2(11.3, 5.9);
	return frac(p.x * p.y + p.y * p.y * 0.37);
}

float Noise(vec2 place) {
	vec2 cell = floor(place);
	vec2 t = smoothstep(CAST2(0.0), CAST2(1.0), place - cell);
	return mix(mix(Chance(cell), Chance(cell + vec2(1.0, 0.0)), t.x),
		mix(Chance(cell + vec2(0.0, 1.0)), Chance(cell + vec2(1.0, 1.0)), t.x), t.y);
}
