// Puts a picture out of focus. Colours count by their opacity, so that nothing dark creeps in at its edges.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Texture0Resolution;
uniform float u_Radius; // {"material":"radius","default":2,"range":[0,6]}

varying vec2 v_TexCoord;

void main() {
	vec2 stride = 0.5 * u_Radius / g_Texture0Resolution.xy;
	vec4 sum = CAST4(0.0);
	float weights = 0.0;
	for (int y = -2; y <= 2; ++y) {
		for (int x = -2; x <= 2; ++x) {
			vec4 color = texSample2D(g_Texture0, v_TexCoord + vec2(float(x), float(y)) * stride);
			float weight = exp(-0.25 * float(x * x + y * y));
			sum += weight * vec4(color.rgb * color.a, color.a);
			weights += weight;
		}
	}
	gl_FragColor = vec4(sum.rgb / max(sum.a, 0.0001), sum.a / weights);
}
