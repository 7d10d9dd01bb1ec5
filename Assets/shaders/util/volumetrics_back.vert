// The far side of a light's volume, as depth.
attribute vec3 a_Position;

uniform mat4 g_ViewProjectionMatrix;
uniform mat4 g_AltViewProjectionMatrix; // from the volume to the world

void main() {
	gl_Position = mul(mul(vec4(a_Position, 1.0), g_AltViewProjectionMatrix), g_ViewProjectionMatrix);
}
