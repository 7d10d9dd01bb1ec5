// The picture with its glow.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord);
	gl_FragColor = vec4(color.rgb + texSample2D(g_Texture1, v_TexCoord).rgb, color.a);
}
