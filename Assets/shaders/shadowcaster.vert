// A model as a light sees it: only how far away it is counts.
#if MORPHING
uniform sampler2D g_Texture1; // {"hidden":true}
uniform vec4 g_Texture1Resolution;
#define MORPH_TEXTURE g_Texture1
#define MORPH_TEXTURE_SIZE g_Texture1Resolution
#endif
#include "util/bending.h"

attribute vec3 a_Position;
#if ALPHATOCOVERAGE
attribute vec2 a_TexCoord;
varying vec2 v_TexCoord;
#endif

uniform mat4 g_ModelViewProjectionMatrix;

void main() {
	gl_Position = mul(vec4(bentPlace(morphedModelPlace(a_Position)), 1.0), g_ModelViewProjectionMatrix);
#if ALPHATOCOVERAGE
	v_TexCoord = a_TexCoord;
#endif
}
