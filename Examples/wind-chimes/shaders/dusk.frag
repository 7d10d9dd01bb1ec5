// The last light over hills that lie in mist.
varying vec2 v_TexCoord;

float ridge(float x, float seed) {
	return 0.5 * sin(x * 2.1 + seed * 3.7) + 0.27 * sin(x * 4.7 + seed * 9.1) + 0.1 * sin(x * 11.3 + seed * 5.3)
		+ 0.035 * sin(x * 27.0 + seed) + 0.012 * sin(x * 71.0 + seed * 2.0);
}

void main() {
	vec2 place = vec2(v_TexCoord.x * 1.7778, 1.0 - v_TexCoord.y);
	vec3 color = mix(vec3(1.0, 0.72, 0.48), vec3(0.78, 0.43, 0.5), smoothstep(0.36, 0.64, place.y));
	color = mix(color, vec3(0.16, 0.17, 0.38), smoothstep(0.48, 1.1, place.y));
	float sun = length(place - vec2(0.56, 0.47));
	vec3 glow = vec3(1.0, 0.62, 0.3) * 0.42 * exp(-sun * 4.5);
	color = mix(color + glow, vec3(1.0, 0.96, 0.84), 1.0 - smoothstep(0.05, 0.053, sun));

	for (int i = 0; i < 5; ++i) {
		float nearness = float(i) / 4.0;
		float below = 0.41 - 0.31 * nearness + (0.045 + 0.04 * nearness) * ridge(place.x, float(i) + 1.0) - place.y;
		vec3 hill = mix(vec3(0.72, 0.45, 0.52), vec3(0.07, 0.07, 0.17), pow(nearness + 0.001, 0.7));
		hill = mix(hill, vec3(0.92, 0.62, 0.56), smoothstep(0.0, 0.2, below) * 0.5 * (1.0 - nearness));
		color = mix(color, hill + glow * 0.5 * (1.0 - nearness), smoothstep(0.0, 0.0018, below));
	}
	float grain = frac(sin(dot(place, vec2(1298.9, 7823.3))) * 43758.5);
	gl_FragColor = vec4(color + (grain - 0.5) / 255.0, 1.0);
}
