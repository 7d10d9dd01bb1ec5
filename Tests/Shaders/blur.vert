attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;
uniform vec4 g_Texture0Resolution;

varying vec2 v_TexCoord;
varying vec2 v_Step;

void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_TexCoord = a_TexCoord;
#if VERTICAL
	v_Step = vec2(0, 1 / g_Texture0Resolution.y);
#else
	v_Step = vec2(1 / g_Texture0Resolution.x, 0);
#endif
}
