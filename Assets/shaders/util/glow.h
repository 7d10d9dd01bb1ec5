// How plain bloom spreads its light: nine steps of a bell curve, as long on a small picture as on a large one.
uniform vec4 g_GlowStep; // to the right and down, in shares of the picture

float Bell(float steps) {
	if (steps < 1.0) return lerp(0.2270270, 0.1945946, steps);
	if (steps < 2.0) return lerp(0.1945946, 0.1216216, steps - 1.0);
	if (steps < 3.0) return lerp(0.1216216, 0.0540541, steps - 2.0);
	if (steps < 4.0) return lerp(0.0540541, 0.0162162, steps - 3.0);
	return max(0.0162162 * (5.0 - steps), 0.0);
}
