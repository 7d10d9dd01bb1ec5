// Covers the picture with one colour.
// [COMBO] {"material":"Linear light","combo":"LINEAR","type":"options","default":0}
#if LINEAR
#include "util/transfer.h"
#endif

uniform vec3 color;
uniform float g_Alpha;

void main() {
#if LINEAR
	gl_FragColor = vec4(toLinear(color), g_Alpha);
#else
	gl_FragColor = vec4(color, g_Alpha);
#endif
}
