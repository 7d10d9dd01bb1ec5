// What glows now, and half of what glowed before.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	vec3 now = texSample2D(g_Texture0, v_TexCoord).rgb;
	vec3 before = texSample2D(g_Texture1, v_TexCoord).rgb;
	gl_FragColor = vec4(0.25 * now + 0.5 * before, 1.0);
}
