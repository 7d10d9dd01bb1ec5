attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;
uniform vec4 g_Texture0Resolution;
uniform float g_Size; // {"material":"size","default":16,"range":[1,64]}

varying vec2 v_TexCoord;
varying int v_Cells;
varying float v_Ratio;

void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_TexCoord = a_TexCoord;
	v_Cells = int(max(g_Texture0Resolution.x / g_Size, 1.0));
	v_Ratio = g_Texture0Resolution.y / g_Texture0Resolution.x;
}
