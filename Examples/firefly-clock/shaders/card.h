// Hands the fragment its place on the card, in units of the scene from the card's middle.
attribute vec3 a_Position;

uniform mat4 g_ModelViewProjectionMatrix;

varying vec2 v_Place;

void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_Place = a_Position.xy;
}
