// A patch that is painted over a puppet's picture before the bones bend it, as strongly as its channel is animated.
#ifndef BLENDROWCOUNT
#define BLENDROWCOUNT 1
#endif
attribute vec3 a_Position;
attribute vec4 a_TexCoordVec4;
attribute uvec4 a_BlendIndices;

uniform mat4 g_ModelViewProjectionMatrix;
uniform vec4 g_BlendMap[BLENDROWCOUNT];

varying vec3 v_TexCoordWeight;

void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	int channel = int(min(a_BlendIndices.x, uint(4 * BLENDROWCOUNT - 1)));
	int row = channel / 4;
	vec4 weights = g_BlendMap[row];
	v_TexCoordWeight = vec3(a_TexCoordVec4.xy, weights[channel - row * 4]);
}
