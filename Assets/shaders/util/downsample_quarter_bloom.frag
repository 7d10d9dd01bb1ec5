// The light that glows: what is brighter than the threshold, at a quarter of the size.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Texture0Resolution;
uniform float g_BloomStrength;
uniform float g_BloomThreshold;
uniform vec3 g_BloomTint;

varying vec2 v_TexCoord;

void main() {
	vec2 texel = 1.0 / g_Texture0Resolution.xy;
	vec3 color = texSample2D(g_Texture0, v_TexCoord + texel * vec2(-1.0, -1.0)).rgb
		+ texSample2D(g_Texture0, v_TexCoord + texel * vec2(1.0, -1.0)).rgb
		+ texSample2D(g_Texture0, v_TexCoord + texel * vec2(-1.0, 1.0)).rgb
		+ texSample2D(g_Texture0, v_TexCoord + texel * vec2(1.0, 1.0)).rgb;
	color *= 0.25;
	float brightness = max(color.r, max(color.g, color.b));
	float glow = max(brightness - g_BloomThreshold, 0.0) / max(brightness, 0.0001);
	gl_FragColor = vec4(color * g_BloomTint * (glow * g_BloomStrength), 1.0);
}
