// A thin bank of mist that drifts along the shore.
uniform sampler2D g_Texture0; // {"label":"Noise","hidden":true}
uniform float g_Time;

varying vec2 v_TexCoord;

void main() {
	float slow = texSample2D(g_Texture0, v_TexCoord * vec2(1.1, 0.45) + vec2(g_Time * 0.004, 0.0)).r;
	float fast = texSample2D(g_Texture0, v_TexCoord * vec2(2.3, 0.8) + vec2(g_Time * 0.009, 0.31)).g;
	float height = 1.0 - abs(v_TexCoord.y - 0.55) * 2.2;
	float density = smoothstep(0.25, 1.0, slow * 0.75 + fast * 0.55) * smoothstep(0.0, 1.0, height);
	gl_FragColor = vec4(0.55, 0.70, 0.82, density * 0.42);
}
