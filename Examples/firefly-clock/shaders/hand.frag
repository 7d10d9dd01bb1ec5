// A hand that points up from the middle of its card: tapered, with an open ring below the tip.
uniform float u_Length; // {"material":"length","label":"Length","default":200}
uniform float u_Width;  // {"material":"width","label":"Width","default":5}
uniform float u_Ring;   // {"material":"ring","label":"Ring","default":12}

varying vec2 v_Place;

void main() {
	float along = v_Place.y / u_Length;
	float outside = max(abs(v_Place.x) - u_Width * (1.0 - 0.85 * along), max(v_Place.y - u_Length, -0.18 * u_Length - v_Place.y));
	float fromRing = length(v_Place - vec2(0.0, 0.7 * u_Length));
	if (u_Ring > 0.0) {
		outside = max(min(outside, fromRing - u_Ring), 0.68 * u_Ring - length(v_Place - vec2(0.0, 0.7 * u_Length + 1.5)));
	}
	outside = min(outside, length(v_Place) - 6.0 - 1.3 * u_Width);
	vec3 color = u_Ring > 0.0 ? vec3(0.10, 0.10, 0.21) : vec3(0.70, 0.30, 0.16);
	gl_FragColor = vec4(color, smoothstep(0.8, -0.8, outside));
}
