// A model where it stands. It is turned and moved, but not stretched.
attribute vec3 a_Position;
attribute vec3 a_Normal;

uniform mat4 g_ModelMatrix;
uniform mat4 g_ViewProjectionMatrix;

varying vec3 v_Place;
varying vec3 v_Normal;
varying vec3 v_Screen;

void main() {
	v_Place = mul(vec4(a_Position, 1.0), g_ModelMatrix).xyz;
	v_Normal = mul(vec4(a_Normal, 0.0), g_ModelMatrix).xyz;
	gl_Position = mul(vec4(v_Place, 1.0), g_ViewProjectionMatrix);
	v_Screen = gl_Position.xyw;
}
