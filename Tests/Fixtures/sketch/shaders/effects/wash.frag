uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec3 u_Colour; // {"material":"colour","default":"0 0 0"}

varying vec2 v_TexCoord;

void main() {
	gl_FragColor = texSample2D(g_Texture0, v_TexCoord) + vec4(u_Colour, 0.0);
}
