#include "util/bending.h"

attribute vec3 a_Position;
attribute vec3 a_Normal;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;

varying vec3 v_Normal;
varying vec2 v_TexCoord;

void main() {
	gl_Position = mul(vec4(bentPlace(a_Position), 1.0), g_ModelViewProjectionMatrix);
	v_Normal = bentDirection(a_Normal);
	v_TexCoord = a_TexCoord;
}
