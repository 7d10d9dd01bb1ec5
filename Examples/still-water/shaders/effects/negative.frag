uniform sampler2D g_Texture0; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord);
	gl_FragColor = vec4(1.0 - color.rgb, color.a);
}
