// Puts a corner of a particle on the screen, and tells util/particle_fog.h where in the world it stands.
uniform mat4 g_ModelViewProjectionMatrix;
#if FOG_DIST || FOG_HEIGHT
uniform mat4 g_ModelMatrix;
varying vec3 v_FoggedPlace;
#endif

void PlaceCorner(vec3 place) {
	gl_Position = mul(vec4(place, 1.0), g_ModelViewProjectionMatrix);
#if FOG_DIST || FOG_HEIGHT
	v_FoggedPlace = mul(vec4(place, 1.0), g_ModelMatrix).xyz;
#endif
}
