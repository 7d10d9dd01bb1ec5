attribute vec3 a_Position;
attribute vec3 a_Normal;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelMatrix;
uniform mat4 g_ViewProjectionMatrix;
uniform vec3 g_EyePosition;

varying vec2 v_TexCoord;
varying vec3 v_WorldPos;
varying vec3 v_Normal;
varying vec3 v_View;

void main() {
	vec4 world = mul(vec4(a_Position, 1.0), g_ModelMatrix);
	gl_Position = mul(world, g_ViewProjectionMatrix);
	v_TexCoord = a_TexCoord;
	v_WorldPos = world.xyz;
	v_Normal = normalize(mul(a_Normal, CAST3X3(g_ModelMatrix)));
	v_View = g_EyePosition - world.xyz;
}
