// Water that sways, and shafts of sunlight through it. Neither keeps time with the clip, so its loop does not show.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform float g_Time;
uniform float g_Sunlight; // {"material":"sunlight","label":"Sunlight","default":1,"range":[0,2]}

varying vec2 v_TexCoord;

void main() {
	vec2 sway = vec2(sin(v_TexCoord.y * 7.0 + g_Time * 0.53), sin(v_TexCoord.x * 9.0 - g_Time * 0.41));
	vec3 color = texSample2D(g_Texture0, 0.5 + (v_TexCoord - 0.5) * 0.97 + sway * 0.004).rgb;

	float slant = (v_TexCoord.x - 0.72) / (v_TexCoord.y + 0.75);
	float shafts = (0.5 + 0.5 * sin(slant * 31.0 + g_Time * 0.31)) * (0.55 + 0.45 * sin(slant * 53.0 - g_Time * 0.23));
	float reach = exp(-3.2 * v_TexCoord.y - 3.5 * slant * slant);
	color += (1.0 - color) * vec3(0.12, 0.26, 0.3) * shafts * reach * g_Sunlight;

	// A little grain hides the steps that eight bits leave in dark water.
	float grain = frac(52.98 * frac(dot(v_TexCoord, vec2(85.9, 4.2))));
	gl_FragColor = vec4(color + (grain - 0.5) / 128.0, 1.0);
}
