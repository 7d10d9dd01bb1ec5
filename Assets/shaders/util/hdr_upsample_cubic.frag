// As hdr_upsample, for the smallest sizes: smooth where single texels would show.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_RenderVar0;
uniform float g_BloomScatter;
uniform vec4 g_Texture0Resolution;

varying vec2 v_TexCoord;

void main() {
	vec2 place = v_TexCoord * g_Texture0Resolution.xy - 0.5;
	vec2 f = frac(place);
	vec2 corner = floor(place);
	vec2 w0 = (1.0 - f) * (1.0 - f) * (1.0 - f) / 6.0;
	vec2 w3 = f * f * f / 6.0;
	vec2 w1 = 2.0 / 3.0 - 0.5 * f * f * (2.0 - f);
	vec2 near = w0 + w1;
	vec2 far = 1.0 - near;
	vec2 a = (corner - 0.5 + w1 / near) / g_Texture0Resolution.xy;
	vec2 b = (corner + 1.5 + w3 / far) / g_Texture0Resolution.xy;
	vec3 color = (texSample2D(g_Texture0, a).rgb * near.x + texSample2D(g_Texture0, vec2(b.x, a.y)).rgb * far.x) * near.y
		+ (texSample2D(g_Texture0, vec2(a.x, b.y)).rgb * near.x + texSample2D(g_Texture0, b).rgb * far.x) * far.y;
	gl_FragColor = vec4(color * g_BloomScatter, 1.0);
}
