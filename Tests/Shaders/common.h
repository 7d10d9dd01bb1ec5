// What several effects need.
#ifndef COMMON
#define COMMON

#define PI 3.14159265
#define TAU (2.0 * PI)

float2 rotated(float2 v, float angle) {
	float s = sin(angle), c = cos(angle);
	return float2(v.x * c - v.y * s, v.x * s + v.y * c);
}

float brightness(float3 color) {
	return dot(color, float3(0.299, 0.587, 0.114));
}

// A number between 0 and 1 that looks random, the same for the same place.
float noise(float2 place) {
	uint bits = asuint(place.x * 12.9898 + place.y * 78.233);
	bits = (bits ^ (bits >> 15)) * 2246822519u;
	bits = (bits ^ (bits >> 13)) * 3266489917u;
	return CASTF((bits ^ (bits >> 16)) & 0xFFFFu) / 65535.0;
}

#endif
