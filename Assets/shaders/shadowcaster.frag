#if ALPHATOCOVERAGE
uniform sampler2D g_Texture0; // {"hidden":true,"default":"util/white"}

varying vec2 v_TexCoord;
#endif

void main() {
#if ALPHATOCOVERAGE
	if (texSample2D(g_Texture0, v_TexCoord).a < 0.5) discard;
#endif
	gl_FragColor = vec4(1.0, 1.0, 1.0, 1.0);
}
