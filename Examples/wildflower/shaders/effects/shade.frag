// Colours the part of a picture that a mask shows; all of it without one.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"label":"Mask","mode":"opacitymask","combo":"MASK"}
uniform vec3 u_Shade; // {"material":"color","type":"color","default":"0 0 0"}

varying vec2 v_TexCoord;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord);
	float mask = 1.0;
#if MASK
	mask = texSample2D(g_Texture1, v_TexCoord).r;
#endif
	color.rgb *= mix(CAST3(1.0), u_Shade, mask);
	gl_FragColor = color;
}
