// Rings that run over the picture from a point, and a swirl around it.
// [COMBO] {"material":"Swirl","combo":"SWIRL","type":"options","default":1}
#include "common.h"

uniform sampler2D g_Texture0; // {"hidden":true}
uniform float g_Time;
uniform vec2 g_Center; // {"material":"center","default":"0.5 0.5"}
uniform float g_Speed; // {"material":"speed","default":1,"range":[-5,5]}
uniform float g_Angle; // {"material":"angle","default":0.7,"conversion":"rad2deg"}

varying vec2 v_TexCoord;

void main() {
	float2 delta = v_TexCoord - g_Center;
	float radius = length(delta);
	float turn = frac(atan2(delta.y, delta.x) / TAU + 1);
	float ring = fmod(radius * 8 - g_Time * g_Speed, 1.0);
	float height = sin(ring * TAU) * smoothstep(0.5, 0.0, radius) * step(0.01, radius);
#if SWIRL
	delta = rotated(delta, g_Angle * height);
#endif
	v_TexCoord = g_Center + delta * (1 + 0.1 * height);
	float4 color = texSample2DLod(g_Texture0, v_TexCoord, 0);
	color.rgb *= 1.0 + 0.25 * height * (turn > 0.5 ? 1 : -1);
	gl_FragColor = color;
}
