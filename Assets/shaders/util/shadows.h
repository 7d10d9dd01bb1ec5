// How much of a light reaches a surface: 1 in the light, 0 in the shadow. A part of util/lighting.h.
#include "util/shadow_atlas.h"

#if LIGHTS_SHADOW_MAPPING
uniform vec4 g_Texture6Texel;

// The filter reads the black fields of a chessboard of so many fields a side, whose outermost lie so many texels from
// the middle. Each read compares four texels.
#if LIGHTS_SHADOW_MAPPING_QUALITY >= 4
#define SHADOW_FIELDS 4
#define SHADOW_REACH 0.75
#elif LIGHTS_SHADOW_MAPPING_QUALITY == 3
#define SHADOW_FIELDS 3
#define SHADOW_REACH 0.625
#elif LIGHTS_SHADOW_MAPPING_QUALITY == 2
#define SHADOW_FIELDS 2
#define SHADOW_REACH 0.4
#else
#define SHADOW_FIELDS 1
#define SHADOW_REACH 0.0
#endif
#define SHADOW_READS ((SHADOW_FIELDS * SHADOW_FIELDS + 1) / 2)

// A surface is looked up a little above itself, or the filter would find it in the way of its own light. This is that
// step for texels of size 1; it leads to the side that is seen.
vec3 StepOffSurface(vec3 place) {
	return Direction(cross(ddx(place), ddy(place))) * (0.35 + SHADOW_REACH);
}

// A light without a shadow may stand in a place for one. It has no tile.
float ThrowsNone(vec4 tile) {
	return step(tile.z, 0.0);
}

float FilteredShadow(vec3 inAtlas) {
	float lit = 0.0;
	for (int i = 0; i < SHADOW_READS; ++i) {
		int row = 2 * i / SHADOW_FIELDS;
		int column = 2 * i - row * SHADOW_FIELDS;
		vec2 field = vec2(float(column + (column + row) % 2), float(row));
		vec2 offset = field * (2.0 * SHADOW_REACH / max(float(SHADOW_FIELDS - 1), 1.0)) - SHADOW_REACH;
		lit += texSample2DCompare(g_Texture6, inAtlas.xy + offset * g_Texture6Texel.xy, inAtlas.z);
	}
	return lit / float(SHADOW_READS);
}

vec3 CalculateProjectedCoords(vec3 place, mat4 projection) {
	vec4 clipped = mul(vec4(place, 1.0), projection);
	float magnification = max(length(mul(projection, vec4(1.0, 0.0, 0.0, 0.0)).xyz), 1e-12);
	float texel = 2.0 * clipped.w / (magnification * SHADOW_TILE);
	return InLightPicture(clipped + mul(vec4(StepOffSurface(place), 0.0), projection) * texel);
}

// The last number is 1 for a place that the cascade does not hold, or holds too near its edge for the filter.
vec4 CalculateProjectedCoordsCascades(vec3 place, mat4 projection) {
	vec3 projected = CalculateProjectedCoords(place, projection);
	vec3 fromMiddle = abs(projected - 0.5);
	return vec4(projected, step(0.5 - 2.0 / SHADOW_TILE, max(max(fromMiddle.x, fromMiddle.y), fromMiddle.z)));
}

vec4 CalculateProjectedCoordsPoint(vec3 place, vec3 origin, vec4 depthTerms, vec4 tile) {
	vec3 fromLight = place - origin;
	vec3 size = abs(fromLight);
	float texel = 2.0 * POINT_FACE_TANGENT * max(max(size.x, size.y), size.z) / POINT_FACE_HEIGHT;
	return vec4(InPointTile(fromLight + StepOffSurface(place) * texel, depthTerms, tile), ThrowsNone(tile));
}

float PerformShadowMapping(vec3 projected, vec4 tile) {
	// The filter stays off the neighbouring tiles. Beside its picture a light throws no shadow.
	float margin = (0.5 + SHADOW_REACH) / SHADOW_TILE;
	vec2 inTile = clamp(projected.xy, CAST2(margin), CAST2(1.0 - margin));
	vec2 fromMiddle = abs(projected.xy - 0.5);
	float beside = step(0.5 + 2.0 / SHADOW_TILE, max(fromMiddle.x, fromMiddle.y));
	return max(max(beside, ThrowsNone(tile)), FilteredShadow(vec3(tile.xy + inTile * tile.zw, projected.z)));
}

float PerformPointShadowMapping(vec4 projected) {
	return max(projected.w, FilteredShadow(projected.xyz));
}
#else
// For cookies.
vec3 CalculateProjectedCoords(vec3 place, mat4 projection) {
	return InLightPicture(mul(vec4(place, 1.0), projection));
}
#endif
