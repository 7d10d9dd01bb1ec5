// Blurs the glow from left to right.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Texture0Resolution;

varying vec2 v_TexCoord;

void main() {
	vec2 texel = vec2(1.0, 0.0) / g_Texture0Resolution.xy;
	// Nine texels of a bell curve in five reads, each between two of them.
	vec3 color = texSample2D(g_Texture0, v_TexCoord).rgb * 0.2270270;
	color += (texSample2D(g_Texture0, v_TexCoord + texel * 1.3846154).rgb + texSample2D(g_Texture0, v_TexCoord - texel * 1.3846154).rgb) * 0.3162162;
	color += (texSample2D(g_Texture0, v_TexCoord + texel * 3.2307692).rgb + texSample2D(g_Texture0, v_TexCoord - texel * 3.2307692).rgb) * 0.0702703;
	gl_FragColor = vec4(color, 1.0);
}
