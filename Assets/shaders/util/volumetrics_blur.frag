// Smooths the glow of the lights, across or down.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Texture0Resolution;

varying vec2 v_TexCoord;

void main() {
#if VERTICAL
	vec2 texel = vec2(0.0, 1.0) / g_Texture0Resolution.xy;
#else
	vec2 texel = vec2(1.0, 0.0) / g_Texture0Resolution.xy;
#endif
	// Five texels weighted 1, 4, 6, 4, 1 in three reads.
	vec3 beside = texSample2D(g_Texture0, v_TexCoord + texel * 1.2).rgb + texSample2D(g_Texture0, v_TexCoord - texel * 1.2).rgb;
	gl_FragColor = vec4(texSample2D(g_Texture0, v_TexCoord).rgb * 0.375 + beside * 0.3125, 1.0);
}
