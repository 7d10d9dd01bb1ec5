// The finished picture of layers that were blended over nothing. Where they left none, the target stays as it is.
#include "util/behind.h"

uniform sampler2D g_Texture0; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	vec4 color = texSample2D(g_Texture0, v_TexCoord);
	if (color.a <= 0.0) discard;
	gl_FragColor = Unweighed(color);
}
