// The picture with its glow as linear light, for a display that shows g_RenderVar0.y more than white. What is brighter
// than white shares that room.
#include "util/transfer.h"

uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"hidden":true}
uniform vec4 g_RenderVar0;

varying vec2 v_TexCoord;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord);
	vec3 light = toLinear(color.rgb + texSample2D(g_Texture1, v_TexCoord).rgb);
	vec3 above = max(light - 1.0, CAST3(0.0));
	light = min(light, CAST3(1.0)) + g_RenderVar0.y * above / (above + g_RenderVar0.y + 0.0001);
	gl_FragColor = vec4(light, color.a);
}
