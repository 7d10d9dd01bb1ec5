attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;

varying vec2 v_TexCoord;
varying vec3 v_Screen;
varying vec2 v_Shore;

void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_TexCoord = a_TexCoord;
	v_Screen = gl_Position.xyw;
	// The far shore is the upper edge of the layer, wherever the layer stands.
	vec4 shore = mul(vec4(a_Position.x, abs(a_Position.y), a_Position.z, 1.0), g_ModelViewProjectionMatrix);
	v_Shore = shore.yw;
}
