uniform sampler2D g_Texture0; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	gl_FragColor = vec4(0.25 * texSample2D(g_Texture0, v_TexCoord).rgb, 1.0);
}
