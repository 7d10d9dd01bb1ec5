// Mist that lies in the valley: thick at the foot of a picture, and gone at its top.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform float u_Thickness; // {"material":"thickness","default":0.3,"range":[0,1]}

varying vec2 v_TexCoord;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord);
	float low = v_TexCoord.y * v_TexCoord.y;
	gl_FragColor = vec4(mix(color.rgb, vec3(0.74, 0.62, 0.78), u_Thickness * low * low), color.a);
}
