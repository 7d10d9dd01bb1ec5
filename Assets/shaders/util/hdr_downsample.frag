// Halves the glow.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_RenderVar0;

varying vec2 v_TexCoord;

void main() {
	vec3 color = texSample2D(g_Texture0, v_TexCoord + g_RenderVar0.xy).rgb
		+ texSample2D(g_Texture0, v_TexCoord + g_RenderVar0.zy).rgb
		+ texSample2D(g_Texture0, v_TexCoord + g_RenderVar0.xw).rgb
		+ texSample2D(g_Texture0, v_TexCoord + g_RenderVar0.zw).rgb;
	color *= 0.25;
	gl_FragColor = vec4(color, 1.0);
}
