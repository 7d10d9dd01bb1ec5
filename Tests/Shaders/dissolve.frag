// Burns a picture away. The fragment stage wants less of the coordinate than the vertex stage gives.
// [COMBO] {"material":"Pattern","combo":"PATTERN","type":"options","default":0,"options":{"Grain":0,"Stripes":1,"Checks":2}}
#include "common.h"

uniform sampler2D g_Texture0; // {"hidden":true}
uniform float g_Burnt; // {"material":"burnt","default":0.4,"range":[0,1]}
uniform vec4 g_Ember; // {"material":"ember","type":"color","default":"1 0.4 0.1 1"}

varying vec2 v_TexCoord;

float pattern(float2 uv) {
	float whole, part = modf(uv.x * 20.0, whole);
	switch (PATTERN) {
		case 0:
			return noise(floor(uv * 64));
		case 1:
			return part;
		default:
			return abs(part - frac(uv.y * 20));
	}
}

void addEmber(inout float3 color, float heat) {
	color += g_Ember.rgb * g_Ember.a * heat;
}

void main() {
	float left = pattern(v_TexCoord) - g_Burnt;
	clip(left);
	float4 color = texSample2D(g_Texture0, v_TexCoord);
	addEmber(color.rgb, 1 - smoothstep(0, 0.1, left));
	color.a *= saturate(left / max(fwidth(left), 0.001));
	gl_FragColor = color;
}
