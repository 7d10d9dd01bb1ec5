// A clip has no opacity, so its brightness stands for it.
uniform sampler2D g_Texture0; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	gl_FragColor = vec4(0.06, 0.06, 0.14, saturate(texSample2D(g_Texture0, v_TexCoord).g * 1.3 - 0.08));
}
