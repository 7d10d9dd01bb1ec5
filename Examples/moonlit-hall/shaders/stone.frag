// Courses of weathered stone.
// [COMBO] {"combo":"LIGHTING","default":1}
// [COMBO] {"combo":"FOG","default":1}
#include "noise.h"
#include "util/fog.h"
#include "util/lighting.h"

uniform vec3 g_Paint; // {"material":"paint","default":"0.8 0.74 0.66"}

varying vec3 v_Place;
varying vec3 v_Normal;

void main() {
	float height = v_Place.y / 0.55;
	float fromJoint = abs(frac(height) - 0.5);
	float joint = saturate(1.0 - fromJoint / (0.015 + abs(ddy(height)))) * 0.22;
	vec2 onWall = vec2(v_Place.x + v_Place.z, v_Place.y);
	float shade = 0.72 + 0.12 * Chance(vec2(floor(height + 0.5), 7.0)) + 0.12 * Noise(onWall * 2.3) + 0.08 * Noise(onWall * 13.0);
	vec3 color = g_Paint * shade * (1.0 - joint);
	vec3 normal = normalize(v_Normal);
	vec3 lit = LitSurface(v_Place, color, normal, TowardsEye(v_Place), 0.75, 0.0);
	// The night sky shines in from the open side.
	lit += color * g_LightAmbientColor * (0.3 * normal.z - 0.6 * normal.x);
	gl_FragColor = vec4(InFog(lit, v_Place), 1.0);
}
