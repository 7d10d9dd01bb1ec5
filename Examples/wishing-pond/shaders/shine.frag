// The light around a lantern, which stands in the middle, and its broken picture in the water below.
#include "water.h"

uniform vec4 g_Color4;

void main() {
	vec2 p = (v_TexCoord - 0.5) * vec2(600.0, 800.0);
	float halo = exp(-length(p) / 62.0) * smoothstep(300.0, 150.0, length(p));

	float wave = Wave(v_Place);
	float down = (p.y - 54.0) / 330.0;
	float streak = smoothstep(50.0, 22.0, abs(p.x + wave * (14.0 + 120.0 * down)));
	streak *= smoothstep(0.0, 0.03, down) * pow(saturate(1.0 - down), 2.6) * saturate(0.75 + 2.4 * wave * sqrt(saturate(down)));

	vec3 warm = vec3(1.0, 0.36 + 0.2 * g_Color4.g, 0.14);
	gl_FragColor = vec4(warm * (0.62 * halo + 0.85 * streak), g_Color4.r * g_Color4.a);
}
