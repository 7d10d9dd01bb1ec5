// Ripples, finer towards the horizon, that shift the mirror image and catch a little of the sky.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform float g_Time;
uniform float g_Breeze; // {"material":"breeze","default":1,"range":[0,2]}

varying vec2 v_TexCoord;

void main() {
	float far = 1.0 / (v_TexCoord.y + 0.3);
	float across = (v_TexCoord.x - 0.5) * far;
	float swell = sin(far * 31.0 + across * 7.0 + g_Time * 0.7);
	float wave = sin(far * 105.0 - across * 15.0 + swell * 2.6 + g_Time * 1.2);
	vec2 shift = vec2(wave * 0.004, swell * 0.014 + wave * 0.018) * (v_TexCoord.y + 0.05) * g_Breeze;
	gl_FragColor = vec4(texSample2D(g_Texture0, v_TexCoord + shift).rgb * (1.0 + 0.025 * wave * g_Breeze), 1.0);
}
