// The lamp's path of light on the water.
uniform float g_Time;
uniform vec4 g_Color4; // {"hidden":true,"default":"1 1 1 1"}

varying vec2 v_TexCoord;

void main() {
	vec2 place = v_TexCoord * 2.0 - 1.0;
	float far = 1.0 / (v_TexCoord.y + 1.2);
	float wave = sin(far * 270.0 + sin(far * 97.0 + place.x * 4.0 + g_Time * 0.7) * 2.6 + g_Time * 1.2);
	float aside = place.x * (2.9 - wave) + 0.4 * sin(far * 150.0 - g_Time * 0.9);
	float fade = 1.0 - place.y * place.y;
	float light = exp(-aside * aside) * fade * fade * (1.0 - place.x * place.x) * (0.55 + 0.45 * wave);
	gl_FragColor = vec4(g_Color4.rgb + 0.2 * light, light * g_Color4.a);
}
