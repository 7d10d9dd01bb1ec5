// Five brass tubes under a wooden cap. Each swings at the pace of its length.
uniform float g_Time;

varying vec2 v_TexCoord;

#define WOOD vec3(0.13, 0.08, 0.14)

// The place as seen by something that hangs from the pivot.
vec2 swung(vec2 place, vec2 pivot, float angle) {
	vec2 arm = place - pivot;
	return vec2(arm.x + angle * arm.y, arm.y - angle * arm.x);
}

float bar(vec2 place, float top, float bottom, float halfWidth, float corner) {
	vec2 outside = abs(place - vec2(0.0, (top + bottom) * 0.5)) - vec2(halfWidth, (bottom - top) * 0.5) + corner;
	float away = length(max(outside, vec2(0.0, 0.0))) + min(max(outside.x, outside.y), 0.0) - corner;
	return 1.0 - smoothstep(-0.001, 0.001, away);
}

vec4 over(vec4 below, vec3 color, float cover) {
	return mix(below, vec4(color, 1.0), cover);
}

void main() {
	float breeze = 0.65 + 0.35 * sin(g_Time * 0.23);
	vec2 place = swung(vec2((v_TexCoord.x - 0.5) * 0.76, v_TexCoord.y), vec2(0.0, 0.0), 0.025 * sin(g_Time * 0.7));

	vec2 sail = swung(place, vec2(0.0, 0.2), 0.09 * breeze * sin(g_Time * 0.9 + 1.0));
	vec4 drawn = over(vec4(0.0, 0.0, 0.0, 0.0), WOOD, bar(sail, 0.0, 0.6, 0.0012, 0.0));
	drawn = over(drawn, WOOD, bar(sail, 0.27, 0.288, 0.075, 0.009));
	float along = clamp((sail.y - 0.58) / 0.15, 0.0, 1.0);
	float leaf = smoothstep(0.0, 0.002, 0.17 * along * (1.0 - along) * (0.5 + along) - abs(sail.x));
	drawn = over(drawn, mix(vec3(0.86, 0.33, 0.26), vec3(0.5, 0.14, 0.2), smoothstep(-0.004, 0.004, sail.x)), leaf);

	for (int i = 0; i < 5; ++i) {
		float tube = float(i);
		float reach = 0.33 + 0.2 * frac(tube * 0.6 + 0.4);
		float angle = 0.04 * breeze * sin(g_Time * 1.1 / sqrt(reach) + tube * 2.4);
		vec2 hanging = swung(place, vec2((tube - 2.0) * 0.056 + 0.012, 0.2), angle);
		float across = hanging.x / 0.013;
		vec3 brass = mix(vec3(0.55, 0.3, 0.22), WOOD, smoothstep(-0.9, 0.5, across));
		brass += vec3(0.6, 0.52, 0.3) * exp(-18.0 * (across + 0.5) * (across + 0.5)) * (0.55 + hanging.y);
		brass += vec3(0.16, 0.13, 0.26) * smoothstep(0.5, 1.0, across);
		drawn = over(drawn, WOOD, bar(hanging, 0.0, 0.07, 0.001, 0.0));
		drawn = over(drawn, brass, bar(hanging, 0.06, reach, 0.013, 0.003));
	}

	vec2 cap = place - vec2(0.012, 0.0);
	drawn = over(drawn, WOOD, bar(cap, -0.1, 0.1, 0.0014, 0.0));
	drawn = over(drawn, WOOD, bar(vec2(abs(cap.x) - (cap.y - 0.1) * 1.3, cap.y), 0.1, 0.19, 0.0018, 0.0));
	drawn = over(drawn, mix(vec3(0.45, 0.24, 0.2), WOOD, smoothstep(-0.15, 0.02, cap.x)), bar(cap, 0.183, 0.205, 0.145, 0.008));
	gl_FragColor = vec4(drawn.rgb / max(drawn.a, 0.001), drawn.a);
}
