// Colours a picture, in one of several ways, where its mask allows.
// [COMBO] {"material":"Blend","combo":"BLEND","type":"options","default":0,"options":{"Normal":0,"Multiply":1,"Screen":2}}
// [COMBO] {"material":"Invert","combo":"INVERT","type":"options","default":0}
#include "common.h"

uniform sampler2D g_Texture0; // {"label":"Picture","hidden":true}
uniform sampler2D g_Texture1; // {"label":"Mask","combo":"MASK","default":"util/white"}
uniform vec3 g_Tint; // {"material":"color","label":"Colour","type":"color","default":"1 0.5 0.2"}
uniform float g_Amount; // {"material":"amount","label":"Amount","default":0.5,"range":[0,1]}

#if BLEND == 2
uniform float g_Gain; // {"material":"gain","label":"Gain","default":1.5,"range":[0,4]}
#else
#define g_Gain 1.0
#endif

varying vec4 v_TexCoord;

float3 blended(float3 base, float3 color) {
#if BLEND == 1
	return base * color;
#elif BLEND == 2
	return 1.0 - (1.0 - base) * (1.0 - color * g_Gain);
#else
	return color * brightness(base) * g_Gain;
#endif
}

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord.xy);
	float amount = g_Amount;
#if MASK
	amount *= texSample2D(g_Texture1, v_TexCoord.zw).r;
#endif
#if INVERT
	color.rgb = CAST3(1) - color.rgb;
#endif
	color.rgb = lerp(color.rgb, saturate(blended(color, g_Tint)), amount);
	gl_FragColor = color;
}
