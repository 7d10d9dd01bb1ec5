// The user's sliders and colour lookup table. Both are for encoded colours, also where the picture is linear light, and
// may be brighter than white.
// [COMBO] {"material":"Colours","combo":"COL","type":"options","default":0}
// [COMBO] {"material":"Lookup table","combo":"LUT","type":"options","default":0}
// [COMBO] {"material":"Linear light","combo":"LINEAR","type":"options","default":0}
#if LINEAR
#include "util/transfer.h"
#endif

uniform sampler2D g_Texture0; // {"hidden":true}
#if LUT
uniform sampler3D g_Texture1; // {"hidden":true}
uniform vec4 g_Texture1Resolution;
uniform float g_LutParams;
#endif
#if COL
uniform vec4 g_Params;
#endif

varying vec2 v_TexCoord;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord);
#if LINEAR
	color.rgb = toEncoded(color.rgb);
#endif
#if COL
	color.rgb *= g_Params.x;
	color.rgb = (color.rgb - 0.5) * g_Params.y * g_Params.y + 0.5;
	float grey = dot(color.rgb, vec3(0.299, 0.587, 0.114));
	color.rgb = lerp(CAST3(grey), color.rgb, g_Params.z * g_Params.z);
	// Turns the hue around the grey axis; g_Params.w is a share of the whole circle.
	float angle = g_Params.w * 6.2831853;
	vec3 axis = CAST3(0.57735027);
	color.rgb = color.rgb * cos(angle) + cross(axis, color.rgb) * sin(angle) + axis * dot(axis, color.rgb) * (1.0 - cos(angle));
	color.rgb = max(color.rgb, CAST3(0.0));
#endif
#if LUT
	// Black and white lie in the middles of the outermost cells.
	float edge = g_Texture1Resolution.x;
	float above = 1.0;
#if LINEAR
	above = max(max(color.r, color.g), max(color.b, 1.0));
#endif
	vec3 mapped = texSample3D(g_Texture1, (saturate(color.rgb / above) * (edge - 1.0) + 0.5) / edge).rgb * above;
	color.rgb = lerp(color.rgb, mapped, g_LutParams);
#endif
#if LINEAR
	color.rgb = toLinear(color.rgb);
#endif
	gl_FragColor = color;
}
