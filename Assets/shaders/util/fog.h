// The scene's fog, for a fragment shader that switches FOG on: color.rgb = InFog(color.rgb, place).
#include "util/eye.h"

#if FOG_DIST
uniform vec3 g_FogDistanceColor;
uniform vec4 g_FogDistanceParams;
#endif
#if FOG_HEIGHT
uniform vec3 g_FogHeightColor;
uniform vec4 g_FogHeightParams;
#endif

// The range is where the fog starts, how far it goes from there, its density at the start, and what that gains.
vec3 BehindFog(vec3 color, vec3 fogColor, vec4 range, float at) {
	float along = range.y != 0.0 ? saturate((at - range.x) / range.y) : step(range.x, at);
	float density = saturate(range.z + along * range.w);
#if ADDITIVE
	// What it is added to has the fog's colour already.
	return color * (1.0 - density);
#else
	return mix(color, fogColor, density);
#endif
}

vec3 InFog(vec3 color, vec3 place) {
	vec3 seen = color;
#if FOG_HEIGHT
	seen = BehindFog(seen, g_FogHeightColor, g_FogHeightParams, place.y);
#endif
#if FOG_DIST
	seen = BehindFog(seen, g_FogDistanceColor, g_FogDistanceParams, DistanceFromEye(place));
#endif
	return seen;
}
