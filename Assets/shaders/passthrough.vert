// A card that knows only its place on the screen. The matrix leads from there back to the layer, whose corners are those
// of the picture that its effects work on.
attribute vec2 a_TexCoord;

uniform mat4 g_EffectModelViewProjectionMatrixInverse;

varying vec2 v_TexCoord;

void main() {
	vec4 screen = vec4(a_TexCoord * vec2(2.0, -2.0) + vec2(-1.0, 1.0), 0.0, 1.0);
	vec4 layer = mul(screen, g_EffectModelViewProjectionMatrixInverse);
	gl_Position = vec4(sign(layer.xy), 0.0, 1.0);
	v_TexCoord = a_TexCoord;
}
