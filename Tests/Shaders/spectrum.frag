// Bars that follow the sound, over the picture.
#include "common.h"
#define BARS 16

struct Bar {
	float height;
	float3 color;
};

uniform sampler2D g_Texture0; // {"hidden":true}
uniform float g_AudioSpectrum16Left[BARS];
uniform vec3 g_Low; // {"material":"low","type":"color","default":"0 0.4 1"}
uniform vec3 g_High; // {"material":"high","type":"color","default":"1 0.2 0.4"}

varying vec2 v_TexCoord;
varying vec4 v_Level;

float table[4];

void fill(out float values[4], float4 levels) {
	for (int i = 0; i < 4; ++i) values[i] = saturate(levels[i]);
}

Bar barAt(int index) {
	Bar bar;
	bar.height = saturate(g_AudioSpectrum16Left[index]) * 0.8 + table[index / 4] * 0.2;
	bar.color = lerp(g_Low, g_High, CASTF(index) / (BARS - 1));
	return bar;
}

void main() {
	fill(table, v_Level);
	int index = min(int(v_TexCoord.x * BARS), BARS - 1);
	Bar bar = barAt(index);
	float4 color = texSample2D(g_Texture0, v_TexCoord);
	if (1 - v_TexCoord.y < bar.height && frac(v_TexCoord.x * BARS) > 0.1)
		color.rgb = bar.color;
	gl_FragColor = color;
}
