// Paints where a part of a puppet lets other parts be seen. The layer's colour and alpha are left to those parts.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"hidden":true,"default":"util/white"}
uniform vec4 g_RenderVar0;

varying vec2 v_TexCoord;
#if SKINNING_ALPHA
varying float v_BoneOpacity;
#endif

#include "util/picture.h"

void main() {
	float mask = texSample2D(g_Texture1, v_TexCoord).r;
	float opacity = Picture(v_TexCoord).a * mix(mask, 1.0 - mask, g_RenderVar0.x);
#if SKINNING_ALPHA
	opacity *= v_BoneOpacity;
#endif
	gl_FragColor = vec4(1.0, 1.0, 1.0, opacity);
}
