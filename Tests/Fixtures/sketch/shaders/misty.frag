uniform vec3 g_FogDistanceColor;
uniform vec3 g_FogHeightColor;
uniform vec3 g_LightAmbientColor;
uniform vec4 g_FogDistanceParams;
uniform vec4 g_FogHeightParams;

varying vec2 v_TexCoord;

void main() {
	vec3 colours = g_FogDistanceColor + g_FogHeightColor + g_LightAmbientColor;
	vec3 ranges = vec3(g_FogDistanceParams.y, g_FogHeightParams.x, -g_FogHeightParams.y) * 0.15;
	gl_FragColor = vec4(v_TexCoord.x < 0.5 ? colours : ranges, 1.0);
}
