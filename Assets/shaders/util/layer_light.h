// A layer's colour under the scene's lights and in its fog.
#if LIGHTING
#include "util/eye.h"
#include "util/lighting.h"

uniform float g_Roughness; // {"material":"roughness","default":0.7,"range":[0,1]}
uniform float g_Metallic; // {"material":"metallic","default":0,"range":[0,1]}

varying vec3 v_LitPlace;
varying vec3 v_Plane;
#endif
#if FOG_DIST || FOG_HEIGHT
#include "util/fog.h"

varying vec3 v_FoggedPlace;
#endif

vec3 InLightAndFog(vec3 color) {
	vec3 seen = color;
#if LIGHTING
	// The side that is seen is the one that is lit.
	vec3 towardsEye = TowardsEye(v_LitPlace);
	vec3 normal = Direction(dot(v_Plane, towardsEye) < 0.0 ? -v_Plane : v_Plane);
	seen = LitSurface(v_LitPlace, seen, normal, towardsEye, g_Roughness, g_Metallic);
#endif
#if FOG_DIST || FOG_HEIGHT
	seen = InFog(seen, v_FoggedPlace);
#endif
	return seen;
}
