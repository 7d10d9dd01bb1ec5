uniform sampler2D g_Texture0; // {"hidden":true}

varying vec3 v_Screen;

void main() {
	gl_FragColor = texSample2D(g_Texture0, v_Screen.xy / v_Screen.z * vec2(0.5, -0.5) + 0.5);
}
