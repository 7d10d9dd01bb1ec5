// A particle's colour in the scene's fog. Behind a wallpaper's own geometry stage nobody knows where it stands.
#if (FOG_DIST || FOG_HEIGHT) && !GS_ENABLED
#include "util/fog.h"

varying vec3 v_FoggedPlace;
#endif

vec4 ParticleInFog(vec4 color) {
#if (FOG_DIST || FOG_HEIGHT) && !GS_ENABLED
	return vec4(InFog(color.rgb, v_FoggedPlace), color.a);
#else
	return color;
#endif
}
