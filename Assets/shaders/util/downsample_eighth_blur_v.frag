// Halves the glow once more and blurs it from top to bottom.
#include "util/glow.h"

uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Texture0Resolution;

varying vec2 v_TexCoord;

void main() {
	float texels = g_GlowStep.y * g_Texture0Resolution.y / 2.0; // in a step, once it is halved
	vec3 around = CAST3(0.0);
	float sum = Bell(0.0);
	// Each read lies between the four texels that become one, so all of them count the same.
	for (float i = 1.0; i < 5.0 * texels; i += 1.0) {
		float weight = Bell(i / texels);
		vec2 offset = vec2(0.0, 2.0 * i / g_Texture0Resolution.y);
		around += (texSample2D(g_Texture0, v_TexCoord + offset).rgb + texSample2D(g_Texture0, v_TexCoord - offset).rgb) * weight;
		sum += 2.0 * weight;
	}
	gl_FragColor = vec4((texSample2D(g_Texture0, v_TexCoord).rgb * Bell(0.0) + around) / sum, 1.0);
}
