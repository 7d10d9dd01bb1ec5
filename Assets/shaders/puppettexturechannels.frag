uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Color4;

varying vec3 v_TexCoordWeight;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoordWeight.xy) * g_Color4;
	gl_FragColor = vec4(color.rgb, color.a * saturate(v_TexCoordWeight.z));
}
