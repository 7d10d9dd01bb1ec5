// Shows the part of the finished picture that the layer covers, so that effects can work on it.
attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;
uniform mat4 g_EffectModelViewProjectionMatrix;

varying vec3 v_Screen;

void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_Screen = mul(vec4(a_Position, 1.0), g_EffectModelViewProjectionMatrix).xyw;
}
