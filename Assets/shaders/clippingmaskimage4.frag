// Paints where a part of a puppet lets other parts be seen. The layer's colour and alpha are left to those parts.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"hidden":true,"default":"util/white"}
uniform vec4 g_RenderVar0;

varying vec2 v_TexCoord;

#include "util/picture.h"

void main() {
	float mask = texSample2D(g_Texture1, v_TexCoord).r;
	gl_FragColor = vec4(1.0, 1.0, 1.0, Picture(v_TexCoord).a * mix(mask, 1.0 - mask, g_RenderVar0.x));
}
