// The light that glows, at half the size: a soft knee around the threshold, and all above it.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_RenderVar0;
uniform float g_BloomStrength;
uniform vec4 g_BloomBlendParams;
uniform vec3 g_BloomTint;

varying vec2 v_TexCoord;

void main() {
	vec3 color = texSample2D(g_Texture0, v_TexCoord + g_RenderVar0.xy).rgb
		+ texSample2D(g_Texture0, v_TexCoord + g_RenderVar0.zy).rgb
		+ texSample2D(g_Texture0, v_TexCoord + g_RenderVar0.xw).rgb
		+ texSample2D(g_Texture0, v_TexCoord + g_RenderVar0.zw).rgb;
	color *= 0.25;
	float brightness = max(color.r, max(color.g, color.b));
	float knee = clamp(brightness - g_BloomBlendParams.y, 0.0, g_BloomBlendParams.z);
	float glow = max(knee * knee * g_BloomBlendParams.w, brightness - g_BloomBlendParams.x) / max(brightness, 0.0001);
	gl_FragColor = vec4(color * g_BloomTint * (glow * g_BloomStrength), 1.0);
}
