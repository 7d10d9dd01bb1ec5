// Rings on the water; the script lets the layer grow and fade.
#include "water.h"

uniform vec4 g_Color4;

void main() {
	float radius = length(2.0 * v_TexCoord - 1.0) + 0.02 * Wave(v_Place);
	float rings = pow(saturate(0.5 + 0.5 * sin(radius * 34.0)), 3.0) * smoothstep(0.35, 0.85, radius) * smoothstep(0.98, 0.85, radius);
	gl_FragColor = vec4(0.5, 0.33, 0.24, rings * g_Color4.a);
}
