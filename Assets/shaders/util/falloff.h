// What is left of a light at a distance: all of it at the light, nothing from its radius on.
float Falloff(float away, float radius, float exponent) {
	float reach = 1.0 - away / max(radius, 1e-12);
	return reach > 0.0 && radius > 0.0 ? pow(reach, max(exponent, 0.0)) : 0.0;
}

// Of length 1; a vector without length stays as it is.
vec3 Direction(vec3 v) {
	return v * rsqrt(max(dot(v, v), 1e-30));
}
