// Polished marble in two colours, which mirrors the hall.
// [COMBO] {"combo":"LIGHTING","default":1}
// [COMBO] {"combo":"FOG","default":1}
#include "noise.h"
#include "util/fog.h"
#include "util/lighting.h"

uniform sampler2D g_Texture0; // {"hidden":true,"default":"_rt_Reflection"}
uniform float g_Polish; // {"material":"polish","default":0.7,"range":[0,1]}

varying vec3 v_Place;
varying vec3 v_Screen;

void main() {
	vec2 tiles = vec2(v_Place.x + v_Place.z, v_Place.x - v_Place.z) / 1.4;
	vec2 wave = abs(frac(tiles * 0.5 - 0.25) - 0.5) * 4.0 - 1.0;
	vec2 side = clamp(wave / (abs(ddx(tiles)) + abs(ddy(tiles)) + 1e-4), CAST2(-1.0), CAST2(1.0));
	vec2 inSlab = v_Place.xz + 9.0 * Chance(floor(tiles));
	float cloud = 0.65 * Noise(inSlab * 1.7) + 0.35 * Noise(inSlab * 5.3);
	float vein = 1.0 - smoothstep(0.0, 0.09, abs(cloud - 0.5));
	vec3 color = mix(vec3(0.26, 0.27, 0.3) + 0.05 * vein, vec3(0.56, 0.54, 0.5) - 0.06 * vein, 0.5 + 0.5 * side.x * side.y);

	vec3 towardsEye = TowardsEye(v_Place);
	vec3 lit = LitSurface(v_Place, color, vec3(0.0, 1.0, 0.0), towardsEye, 0.8, 0.0);
	// The mirror's picture stands on its head already. No slab is quite even.
	vec2 mirrored = v_Screen.xy / v_Screen.z * 0.5 + 0.5 + vec2(0.004, 0.01) * (cloud - 0.5);
	float grazing = 1.0 - saturate(towardsEye.y);
	lit += texSample2D(g_Texture0, mirrored).rgb * g_Polish * (0.25 + 0.75 * grazing * grazing);
	gl_FragColor = vec4(InFog(lit, v_Place), 1.0);
}
