// Large square pixels, a few of them shown as outlines.
#include "common.h"

uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Texture0Resolution;
uniform int g_Every; // {"material":"every","default":5}
uniform float filter; // {"material":"grain","default":0.05}

varying vec2 v_TexCoord;
varying int v_Cells;
varying float v_Ratio;

bool isOutline(int2 cell, float2 inside) {
	int every = max(g_Every, 1);
	if ((cell.x + cell.y * 3) % every != 0) return false;
	float edge = max(abs(inside.x - 0.5), abs(inside.y - 0.5));
	return edge > 0.4;
}

void main() {
	float2 cells = float2(v_Cells, max(v_Cells * v_Ratio, 1));
	float2 place = v_TexCoord * cells;
	int2 cell = int2(floor(place));
	float2 middle = (floor(place) + 0.5) / cells;
	float4 sample = texLoad2D(g_Texture0, middle, g_Texture0Resolution.xy);
	sample.rgb *= isOutline(cell, frac(place)) ? 0.2 : 1;
	sample.rgb += (noise(middle) - 0.5) * filter;
	gl_FragColor = sample;
}
