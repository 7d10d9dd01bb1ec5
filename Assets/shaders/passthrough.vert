// A card that knows only its place on the screen. The matrices lead from there back to the layer, and on to the picture
// that its effects work on.
attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_EffectModelViewProjectionMatrixInverse;
uniform mat4 g_ModelViewProjectionMatrix;

varying vec2 v_TexCoord;

void main() {
	vec4 screen = vec4(a_TexCoord * vec2(2.0, -2.0) + vec2(-1.0, 1.0), 0.0, 1.0);
	vec4 layer = mul(screen, g_EffectModelViewProjectionMatrixInverse);
	gl_Position = vec4(mul(vec4(layer.xy, 0.0, 1.0), g_ModelViewProjectionMatrix).xy, 0.0, 1.0);
	v_TexCoord = a_TexCoord;
}
