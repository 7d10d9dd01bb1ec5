// The picture with its glow, as linear light. White stays white, and what is brighter turns to white as on film.
#include "util/transfer.h"

uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord);
	vec3 light = color.rgb + texSample2D(g_Texture1, v_TexCoord).rgb;
	vec3 above = max(light - 1.0, CAST3(0.0));
	light = min(light + dot(above, CAST3(1.0 / 3.0)), CAST3(1.0));
	gl_FragColor = vec4(toLinear(light), color.a);
}
