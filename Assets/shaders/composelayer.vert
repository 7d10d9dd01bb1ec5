// Shows the part of what lies behind the layer that it covers, so that effects can work on it. It fills the layer's own
// picture; the matrix tells where that stands on the screen, or in the composition around it.
attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;

varying vec3 v_Screen;

void main() {
	gl_Position = vec4(a_TexCoord * vec2(2.0, -2.0) + vec2(-1.0, 1.0), 0.0, 1.0);
	v_Screen = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix).xyw;
}
