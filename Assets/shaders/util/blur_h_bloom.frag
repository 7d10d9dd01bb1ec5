// Blurs the glow from left to right.
#include "util/glow.h"

uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Texture0Resolution;

varying vec2 v_TexCoord;

void main() {
	vec2 texel = vec2(1.0, 0.0) / g_Texture0Resolution.xy;
	float texels = g_GlowStep.x * g_Texture0Resolution.x; // in a step
	vec3 color = texSample2D(g_Texture0, v_TexCoord).rgb * Bell(0.0);
	float sum = Bell(0.0);
	// Each read lies between two texels, where it weighs them as the curve does.
	for (float i = 1.0; i < 5.0 * texels; i += 2.0) {
		float next = Bell((i + 1.0) / texels);
		float weight = Bell(i / texels) + next;
		vec2 offset = texel * (i + next / max(weight, 0.0000001));
		color += (texSample2D(g_Texture0, v_TexCoord + offset).rgb + texSample2D(g_Texture0, v_TexCoord - offset).rgb) * weight;
		sum += 2.0 * weight;
	}
	gl_FragColor = vec4(color / sum, 1.0);
}
