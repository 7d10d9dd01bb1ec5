// A night sky: stars that twinkle, a moon, and curtains of northern light.
uniform sampler2D g_Texture0; // {"label":"Noise","hidden":true}
uniform float g_Time;
uniform vec3 u_AuroraColor; // {"material":"auroracolor","label":"Aurora","type":"color","default":"0.25 1 0.55"}
uniform float u_AuroraStrength; // {"material":"aurorastrength","label":"Brightness","default":1,"range":[0,2]}

varying vec2 v_TexCoord;

#define ASPECT 1.7778

float star(vec2 place, float cells) {
	vec2 cell = floor(place * cells);
	vec4 random = texSample2DLod(g_Texture0, (cell + 0.5) / 256.0, 0.0);
	float seed = frac(dot(random.rgb, vec3(91.7, 47.3, 153.1)));
	vec2 center = cell + 0.2 + 0.6 * frac(vec2(seed * 57.0, seed * 131.0));
	float size = 0.05 + 0.09 * frac(seed * 17.0);
	float light = smoothstep(size, 0.0, length(place * cells - center)) * step(0.72, seed);
	return light * (0.65 + 0.35 * sin(g_Time * (0.6 + seed * 2.0) + seed * 40.0));
}

// One curtain: a sharp lower hem that wanders, and rays that fade upwards.
vec3 curtain(vec2 place, float index) {
	float sway = texSample2D(g_Texture0, vec2(place.x * 0.35 + g_Time * 0.0035 + index * 0.37, 0.13 + index * 0.29 + g_Time * 0.0016)).r;
	float fold = texSample2D(g_Texture0, vec2(place.x * 0.9 - g_Time * 0.006 + sway * 0.4, 0.61 + index * 0.17)).g;
	float above = 0.44 - index * 0.07 + 0.30 * (sway - 0.5) + 0.05 * fold - place.y;
	float rays = texSample2D(g_Texture0, vec2(place.x * 2.6 + sway * 0.6 + g_Time * 0.011, 0.35 + index * 0.23)).g;
	float glow = smoothstep(-0.012, 0.03, above) * exp(-above * (9.0 - 5.0 * rays)) * (0.18 + rays * rays * 1.5);
	vec3 top = vec3(0.55, 0.18, 0.85);
	return lerp(u_AuroraColor, top, saturate(above * 3.2)) * glow * (0.35 + 0.65 * fold);
}

void main() {
	vec2 place = v_TexCoord;
	vec3 color = lerp(vec3(0.010, 0.016, 0.058), vec3(0.085, 0.215, 0.330), pow(saturate(place.y * 1.45), 2.2));

	vec2 square = vec2(place.x * ASPECT, place.y);
	float dark = saturate(1.25 - place.y * 2.0);
	color += vec3(0.85, 0.92, 1.0) * dark * (star(square, 60.0) + 0.55 * star(square + 0.37, 110.0));

	color += u_AuroraStrength * 0.75 * (curtain(place, 0.0) + 0.8 * curtain(place, 1.0) + 0.5 * curtain(place, 2.0));

	float moon = length(square - vec2(0.775 * ASPECT, 0.17));
	float maria = texSample2D(g_Texture0, square * 3.0).r;
	color = lerp(color, vec3(1.0, 0.97, 0.88) * (0.82 + 0.25 * maria), smoothstep(0.0355, 0.0335, moon));
	color += vec3(0.55, 0.62, 0.75) * (0.30 * exp(-moon * 16.0) + 0.10 * exp(-moon * 4.0));

	gl_FragColor = vec4(color, 1.0);
}
