// A card that knows only its place on the screen. The matrix leads from there back to the layer, where the line of sight
// meets its plane; its corners are those of the picture that its effects work on.
attribute vec2 a_TexCoord;

uniform mat4 g_EffectModelViewProjectionMatrixInverse;

varying vec2 v_TexCoord;

void main() {
	vec2 screen = a_TexCoord * vec2(2.0, -2.0) + vec2(-1.0, 1.0);
	vec4 near = mul(vec4(screen, 0.0, 1.0), g_EffectModelViewProjectionMatrixInverse);
	vec4 far = mul(vec4(screen, 1.0, 1.0), g_EffectModelViewProjectionMatrixInverse);
	vec4 layer = near * far.z - far * near.z;
	gl_Position = vec4(sign(layer.xy * layer.w), 0.0, 1.0);
	v_TexCoord = a_TexCoord;
}
