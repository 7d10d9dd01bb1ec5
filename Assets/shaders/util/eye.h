// Where a place of the world is seen from. A flat scene has no eye: it is seen along z, and its canvas lies at distance 0.
#ifndef EYE_H
#define EYE_H

#if SCENE_ORTHO
vec3 TowardsEye(vec3 place) {
	return vec3(0.0, 0.0, 1.0);
}

float DistanceFromEye(vec3 place) {
	return -place.z;
}
#else
uniform vec3 g_EyePosition;

vec3 TowardsEye(vec3 place) {
	vec3 way = g_EyePosition - place;
	return way / max(length(way), 1e-12);
}

float DistanceFromEye(vec3 place) {
	return length(g_EyePosition - place);
}
#endif

#endif
