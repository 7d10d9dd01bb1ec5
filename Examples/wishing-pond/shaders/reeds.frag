// Blades and bulrushes that bend in the wind, tallest at the layer's left edge.
#include "water.h"

void main() {
	vec2 p = vec2(v_TexCoord.x * 520.0, (1.0 - v_TexCoord.y) * 620.0);
	float cover = 0.0;
	for (int i = 0; i < 22; ++i) {
		float n = float(i);
		float root = n * n * 0.62 + 24.0 * Hash(vec2(n, 2.0));
		float along = p.y / ((590.0 - n * 19.0) * (0.55 + 0.45 * Hash(vec2(n, 9.0))));
		float lean = 190.0 * Hash(vec2(n, 5.0)) - 50.0 + 7.0 * sin(g_Time * 0.8 + n);
		float width = 6.0 * (1.0 - along * along);
		if (i % 5 == 1) width = max(0.45 * width, 9.0 * sqrt(sqrt(saturate(1.0 - pow(abs(along - 0.84) / 0.075, 2.0)))));
		cover = max(cover, saturate(width - abs(p.x - root - lean * along * along)));
	}
	gl_FragColor = vec4(0.012, 0.02, 0.045, cover);
}
