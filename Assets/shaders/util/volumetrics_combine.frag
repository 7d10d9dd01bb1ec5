// The glow of the lights, which the material adds to the picture.
uniform sampler2D g_Texture0; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	gl_FragColor = vec4(texSample2D(g_Texture0, v_TexCoord).rgb, 1.0);
}
