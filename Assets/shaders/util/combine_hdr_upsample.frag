// The picture with its glow, pressed softly under white, as linear light.
#include "util/transfer.h"

uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord);
	vec3 light = color.rgb + texSample2D(g_Texture1, v_TexCoord).rgb;
	vec3 above = max(light - 0.8, CAST3(0.0));
	light = min(light, CAST3(0.8)) + 0.2 * above / (above + 0.2);
	gl_FragColor = vec4(toLinear(light), color.a);
}
