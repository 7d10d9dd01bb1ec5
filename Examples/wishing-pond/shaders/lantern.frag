// A paper box on a raft, seen from one of its corners. The layer's red is how high the flame burns, its green how yellow.
#include "water.h"

uniform vec4 g_Color4;

float Within(float distance, float limit) {
	return smoothstep(limit + 0.012, limit - 0.012, distance);
}

void main() {
	vec2 p = vec2(2.0 * v_TexCoord.x - 1.0, 1.0 - 2.0 * v_TexCoord.y);
	float corner = 0.2;
	float side = p.x < corner ? (corner - p.x) / (corner + 0.62) : (p.x - corner) / (0.62 - corner);
	float up = p.y - 0.09 * side;

	float flame = length(vec2(p.x * 0.95, (up + 0.28) * 0.72));
	vec3 lit = lerp(vec3(0.86, 0.20 + 0.22 * g_Color4.g, 0.08), vec3(1.25, 0.80 + 0.25 * g_Color4.g, 0.56), exp(-flame * flame * 5.0));
	lit *= (p.x < corner ? 1.0 : 0.84) * (0.93 + 0.07 * Noise(p * vec2(30.0, 8.0)));
	vec3 color = lerp(vec3(0.15, 0.14, 0.24), lit, g_Color4.r);

	vec3 wood = vec3(0.07, 0.045, 0.06) + vec3(0.26, 0.09, 0.02) * g_Color4.r;
	float frame = max(Within(abs(p.x - corner), 0.018), 1.0 - Within(abs(p.x), 0.585) * Within(abs(up - 0.03), 0.655));
	color = lerp(color, wood, frame * 0.9);
	float box = Within(abs(p.x), 0.62) * Within(abs(up), 0.72);
	float raft = Within(abs(p.x), 0.74) * Within(abs(up + 0.75), 0.07);
	gl_FragColor = vec4(lerp(color, wood * 0.45, raft), max(box, raft) * g_Color4.a);
}
