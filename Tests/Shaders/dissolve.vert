attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;

varying vec4 v_TexCoord;

void main() {
	gl_Position = mul(float4(a_Position, 1), g_ModelViewProjectionMatrix);
	v_TexCoord = float4(a_TexCoord, 0, 1);
}
