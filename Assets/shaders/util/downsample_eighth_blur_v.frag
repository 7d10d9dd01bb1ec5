// Halves the glow once more and blurs it from top to bottom.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Texture0Resolution;

varying vec2 v_TexCoord;

// Each read lies between the four texels that become one, so all of them count the same.
vec3 both(float away) {
	vec2 offset = vec2(0.0, 2.0 * away) / g_Texture0Resolution.xy;
	return texSample2D(g_Texture0, v_TexCoord + offset).rgb + texSample2D(g_Texture0, v_TexCoord - offset).rgb;
}

void main() {
	// Nine steps of a bell curve, the same as in blur_h_bloom.
	vec3 color = texSample2D(g_Texture0, v_TexCoord).rgb * 0.2270270;
	color += both(1.0) * 0.1945946 + both(2.0) * 0.1216216 + both(3.0) * 0.0540541 + both(4.0) * 0.0162162;
	gl_FragColor = vec4(color, 1.0);
}
