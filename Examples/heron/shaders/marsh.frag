// Dusk over a marsh: the moon, a far bank, and water that mirrors both and the lantern.
uniform float g_Time;
uniform vec3 g_Lantern; // {"material":"lantern","default":"1 0.62 0.25"}

varying vec2 v_TexCoord;

const float kHorizon = 0.36;
const vec2 kMoon = vec2(0.5, 0.33);
const vec3 kMoonlight = vec3(1.0, 0.95, 0.84);

float chance(vec2 at) {
	return frac(sin(dot(at, vec2(127.1, 311.7))) * 43758.5453);
}

float hills(float x) {
	return 0.5 + 0.25 * sin(x * 3.1 + 0.6) + 0.14 * sin(x * 8.3 + 2.0) + 0.06 * sin(x * 23.0) + 0.025 * sin(x * 61.0);
}

// x runs from 0 to 16/9, and the height from 0 at the horizon.
vec3 sky(float x, float height) {
	vec3 color = mix(vec3(0.93, 0.60, 0.47), vec3(0.42, 0.36, 0.53), smoothstep(-0.03, 0.24, height));
	color = mix(color, vec3(0.08, 0.12, 0.26), smoothstep(0.1, 0.68, height));

	color += vec3(1.0, 0.82, 0.66) * 0.3 * exp(-length(vec2(x, height) - kMoon) * 5.5);

	float streaks = sin(height * 64.0 + 1.6 * sin(x * 2.3 + g_Time * 0.02)) * sin(x * 2.9 + height * 17.0 - g_Time * 0.015);
	color = mix(color, vec3(0.95, 0.66, 0.58), 0.3 * smoothstep(0.35, 1.0, streaks) * (1.0 - smoothstep(0.12, 0.4, height)));

	color = mix(color, vec3(0.53, 0.39, 0.50), 1.0 - smoothstep(0.0, 0.002, height - 0.085 * hills(x * 0.8 + 4.0)));
	return mix(color, vec3(0.29, 0.25, 0.40), 1.0 - smoothstep(0.0, 0.002, height - 0.04 * hills(x * 2.1)));
}

float stars(vec2 at) {
	vec2 cell = floor(at * 46.0);
	vec2 off = frac(at * 46.0) - 0.2 - 0.6 * vec2(chance(cell + 3.0), chance(cell + 7.0));
	return step(0.9, chance(cell)) * (1.0 - smoothstep(0.02, 0.075, length(off))) * (0.65 + 0.35 * sin(g_Time + 40.0 * off.x + cell.x));
}

void main() {
	float x = v_TexCoord.x * 16.0 / 9.0;
	float height = 1.0 - v_TexCoord.y - kHorizon;
	vec3 color;
	if (height > 0.0) {
		color = sky(x, height) + stars(vec2(x, height)) * smoothstep(0.28, 0.6, height);
		color = mix(color, kMoonlight, 1.0 - smoothstep(0.083, 0.085, length(vec2(x, height) - kMoon)));
	} else {
		float near = -height / kHorizon;
		float far = 1.0 / (near + 0.22);
		float wave = sin(far * 52.0 + g_Time * 0.8 + 1.5 * sin(x * 5.0 * far)) + 0.6 * sin(far * 119.0 - g_Time * 1.1 + x * 9.0);
		color = sky(x + wave * 0.014 * near, -height * 1.45 + wave * 0.01 * near);
		color = mix(color * vec3(0.80, 0.82, 0.90), vec3(0.05, 0.09, 0.18), 0.72 * near);

		float fromPath = (x - kMoon.x + wave * 0.028 * near) / (0.035 + 0.06 * near);
		color = mix(color, kMoonlight, 0.5 * exp(-fromPath * fromPath) * smoothstep(0.0, 1.3, wave) * smoothstep(0.1, 0.45, near) * (1.25 - near));

		vec2 fromLantern = vec2((x - 0.89 + wave * 0.012) * 15.0, (near - 0.74) * 4.2);
		color += g_Lantern * 0.42 * exp(-dot(fromLantern, fromLantern)) * smoothstep(-1.2, 1.2, wave);
		float fromFeet = length(vec2(x - 1.135, (height + 0.19) * 6.0));
		color += 0.06 * smoothstep(0.6, 1.0, sin(fromFeet * 110.0 - g_Time * 1.4)) * (1.0 - smoothstep(0.02, 0.2, fromFeet));
	}
	gl_FragColor = vec4(color + (chance(v_TexCoord * 911.0) - 0.5) / 255.0, 1.0);
}
