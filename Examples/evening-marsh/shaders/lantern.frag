// Paper on ribs, lit from within. Above 1 and below 0 the second coordinate stands for the wood and the cord.
uniform float g_Time;
uniform vec3 g_Lantern; // {"material":"lantern","default":"1 0.62 0.25"}

varying vec3 v_Normal;
varying vec2 v_TexCoord;

void main() {
	float facing = saturate(normalize(v_Normal).z);
	float flame = 0.94 + 0.04 * sin(g_Time * 7.0) + 0.02 * sin(g_Time * 17.0);
	vec3 paper = g_Lantern * (0.62 + 0.55 * facing) + pow(facing, 5.0) * 0.5 * flame;
	float ribs = smoothstep(0.8, 1.0, cos(v_TexCoord.x * 62.832)) * 0.3 + smoothstep(0.5, 1.0, cos(v_TexCoord.y * 56.55)) * 0.08;
	vec3 wood = vec3(0.13, 0.07, 0.08) + g_Lantern * 0.16 * facing;
	gl_FragColor = vec4(abs(v_TexCoord.y - 0.5) < 0.5 ? paper * (1.0 - ribs * vec3(0.6, 1.0, 1.0)) : wood, 1.0);
}
