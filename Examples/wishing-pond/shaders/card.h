// The vertex stage of all layers here. v_Place is where the point lies on the canvas.
attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelMatrix;
uniform mat4 g_ModelViewProjectionMatrix;

varying vec2 v_TexCoord;
varying vec2 v_Place;

void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_TexCoord = a_TexCoord;
	v_Place = mul(vec4(a_Position, 1.0), g_ModelMatrix).xy;
}
