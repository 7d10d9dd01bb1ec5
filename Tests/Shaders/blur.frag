// Blurs in one direction, and mixes in a second picture that is blurred in the same way.
// [COMBO] {"material":"Vertical","combo":"VERTICAL","type":"options","default":0}
// [COMBO] {"material":"Taps","combo":"TAPS","type":"options","default":3,"options":{"Few":2,"Some":3,"Many":4}}

uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"label":"Glow","combo":"GLOW","default":"util/black"}
uniform float g_Glow; // {"material":"glow","default":0.3}

varying vec2 v_TexCoord;
varying vec2 v_Step;

const float kWeights[5] = {0.2270270270, 0.1945945946, 0.1216216216, 0.0540540541, 0.0162162162};

float4 blurred(sampler2D picture, float2 uv) {
	float4 sum = texSample2D(picture, uv) * kWeights[0];
	float weight = kWeights[0];
	for (int i = 1; i <= TAPS; i++) {
		sum += texSample2D(picture, uv + v_Step * i) * kWeights[i];
		sum += texSample2D(picture, uv - v_Step * i) * kWeights[i];
		weight += 2 * kWeights[i];
	}
	return sum / weight;
}

void main() {
	gl_FragColor = blurred(g_Texture0, v_TexCoord);
#if GLOW
	gl_FragColor.rgb += blurred(MAKE_SAMPLER2D_ARGUMENT(g_Texture1), v_TexCoord).rgb * g_Glow;
#endif
}
