// Finds a place of the world in the shadow atlas. Its depth is reversed, 1 at the light and 0 far away, and its
// pictures start at the top. A tile is given as x, y, width and height in shares of the atlas.
#if LIGHTS_SHADOW_MAPPING_QUALITY >= 4
#define SHADOW_TILE 1024.0
#define POINT_FACE_TANGENT 1.0211664
#elif LIGHTS_SHADOW_MAPPING_QUALITY == 3
#define SHADOW_TILE 512.0
#define POINT_FACE_TANGENT 1.0355303
#else
#define SHADOW_TILE 256.0
#define POINT_FACE_TANGENT 1.0723687
#endif
// A point light's tile has two columns and three rows of whole texels.
#define POINT_FACE_HEIGHT floor(SHADOW_TILE / 3.0)

// From a light's clip space to its picture and depth. What lies behind the light is beside the picture.
vec3 InLightPicture(vec4 clipped) {
	return clipped.w > 1e-6 ? clipped.xyz / clipped.w * vec3(0.5, -0.5, 1.0) + vec3(0.5, 0.5, 0.0) : vec3(-1.0, -1.0, 1.0);
}

// From the way between a point light and a place to the atlas and depth.
vec3 InPointTile(vec3 fromLight, vec4 depthTerms, vec4 tile) {
	vec3 size = abs(fromLight);
	vec3 side = step(CAST3(0.0), fromLight) * 2.0 - 1.0;
	// To the right and upwards in the face, then its column and row.
	vec4 face = size.x >= size.y && size.x >= size.z ? vec4(side.x * fromLight.z, fromLight.y, -side.x, 0.0) :
		size.y >= size.z ? vec4(fromLight.x, side.y * fromLight.z, -side.y, 1.0) :
		vec4(-side.z * fromLight.x, fromLight.y, -side.z, 2.0);
	float nearness = 1.0 / max(max(size.x, size.y), max(size.z, 1e-6));
	vec2 inFace = face.xy * (nearness / POINT_FACE_TANGENT) * vec2(0.5, -0.5) + 0.5;
	vec2 inTile = (inFace + vec2(max(face.z, 0.0), face.w)) * vec2(0.5, POINT_FACE_HEIGHT / SHADOW_TILE);
	return vec3(tile.xy + inTile * tile.zw, depthTerms.y * nearness - depthTerms.x);
}
