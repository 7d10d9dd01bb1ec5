attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;
uniform float g_AudioSpectrum16Left[16];
uniform float g_AudioSpectrum16Right[16];

varying vec2 v_TexCoord;
varying vec4 v_Level;

void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_TexCoord = a_TexCoord;
	v_Level = 0;
	for (int i = 0; i < 16; ++i) {
		v_Level[i / 4] += (g_AudioSpectrum16Left[i] + g_AudioSpectrum16Right[i]) / 8;
	}
}
