// Still water: what stands above the shore, upside down, broken by waves that grow towards the viewer.
uniform sampler2D g_Texture0; // {"label":"Background","hidden":true}
uniform sampler2D g_Texture1; // {"label":"Noise","hidden":true}
uniform float g_Time;
uniform float u_Waves; // {"material":"waves","label":"Waves","default":1,"range":[0,2]}

varying vec2 v_TexCoord;
varying vec3 v_Screen;
varying vec2 v_Shore;

void main() {
	vec2 screen = v_Screen.xy / v_Screen.z;
	float shore = v_Shore.x / v_Shore.y;
	float near = v_TexCoord.y;

	// Waves look shorter the farther away they are.
	float depth = 1.0 / (0.06 + near);
	vec2 water = vec2((v_TexCoord.x - 0.5) * depth * 0.35, depth * 0.42);
	float swell = texSample2D(g_Texture1, water + vec2(g_Time * 0.012, g_Time * 0.021)).r;
	float ripple = texSample2D(g_Texture1, water * 2.3 - vec2(g_Time * 0.019, g_Time * -0.027)).g;
	float wave = (swell + ripple - 1.0) * u_Waves;

	vec2 mirrored = vec2(screen.x + wave * 0.035 * near, 2.0 * shore - screen.y + wave * (0.02 + 0.16 * near));
	mirrored.y = max(mirrored.y, shore + 0.002);
	vec3 color = texSample2D(g_Texture0, vec2(mirrored.x * 0.5 + 0.5, 0.5 - mirrored.y * 0.5)).rgb;

	color *= lerp(vec3(0.80, 0.88, 0.95), vec3(0.34, 0.46, 0.58), near);
	color += vec3(0.010, 0.026, 0.040) * (1.0 - 0.5 * near);
	color += vec3(0.5, 0.6, 0.7) * pow(saturate(wave * 1.6), 3.0) * 0.12 * near;
	color += vec3(0.25, 0.36, 0.42) * smoothstep(0.012, 0.0, near);
	gl_FragColor = vec4(color, 1.0);
}
