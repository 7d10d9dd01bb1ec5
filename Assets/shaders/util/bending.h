// Bends the vertices of puppets and models: first by their morphs, then by their bones. For vertex shaders.
//
//   vec3 place = bentPlace(morphedModelPlace(a_Position));
//   vec3 normal = bentDirection(morphedModelNormal(a_Normal));
//
// Without SKINNING and MORPHING everything stays where it is. A shader that has the morphs in another texture than the
// fifth declares it, and defines MORPH_TEXTURE and MORPH_TEXTURE_SIZE, before it includes this.
#if SKINNING
#ifndef BONECOUNT
#define BONECOUNT 1
#endif
attribute uvec4 a_BlendIndices;
attribute vec4 a_BlendWeights;

uniform mat4 g_Bones[BONECOUNT];
#if SKINNING_ALPHA
uniform float g_BonesAlpha[BONECOUNT];
#endif

// A file may name bones that it doesn't have.
int boneAt(uint index) {
	return int(min(index, uint(BONECOUNT - 1)));
}

vec3 movedByBones(vec4 v) {
	return mul(v, g_Bones[boneAt(a_BlendIndices.x)]).xyz * a_BlendWeights.x +
		mul(v, g_Bones[boneAt(a_BlendIndices.y)]).xyz * a_BlendWeights.y +
		mul(v, g_Bones[boneAt(a_BlendIndices.z)]).xyz * a_BlendWeights.z +
		mul(v, g_Bones[boneAt(a_BlendIndices.w)]).xyz * a_BlendWeights.w;
}
#endif

#if MORPHING
#ifndef MORPH_TEXTURE
uniform sampler2D g_Texture5; // {"hidden":true}
uniform vec4 g_Texture5Resolution;
#define MORPH_TEXTURE g_Texture5
#define MORPH_TEXTURE_SIZE g_Texture5Resolution
#endif
uniform float g_MorphOffsets[12];
uniform float g_MorphWeights[12];

vec4 morphTexel(int index) {
	int side = max(int(MORPH_TEXTURE_SIZE.x), 1);
	int row = index / side;
	vec2 texel = vec2(float(index - row * side), float(min(row, side - 1)));
	return texLoad2D(MORPH_TEXTURE, texel + 0.5, vec2(1.0, 1.0));
}

// A model's deltas run on from one texel into the next. `skipped` is 0 for the place and 3 for the normal.
vec3 modelDelta(int skipped) {
#if MORPHING_NORMALS
	int stride = 6;
#else
	int stride = 3;
#endif
	vec3 sum = vec3(0.0, 0.0, 0.0);
	for (int shape = 1; shape <= min(int(g_MorphOffsets[0]), 11); ++shape) {
		int first = (int(g_MorphOffsets[shape]) + int(gl_VertexID)) * stride + skipped;
		int texel = first / 4;
		int begin = first - texel * 4;
		vec4 here = morphTexel(texel);
		vec4 next = morphTexel(texel + 1);
		vec3 delta = here.xyz;
		if (begin == 1) delta = here.yzw;
		if (begin == 2) delta = vec3(here.zw, next.x);
		if (begin == 3) delta = vec3(here.w, next.xy);
		sum += delta * g_MorphWeights[shape];
	}
	return sum * g_MorphWeights[0];
}
#endif

// The fourth number is the vertex's entry in the morphs, counted from 1; 0 for a vertex that they leave alone.
vec3 morphedPuppetPlace(vec4 place) {
	vec3 sum = vec3(0.0, 0.0, 0.0);
#if MORPHING
	int entry = int(place.w + 0.5);
	for (int shape = 1; entry > 0 && shape <= min(int(g_MorphOffsets[0]), 11); ++shape)
		sum += morphTexel(int(g_MorphOffsets[shape]) + entry).xyz * g_MorphWeights[shape];
	sum *= g_MorphWeights[0];
#endif
	return place.xyz + sum;
}

vec3 morphedModelPlace(vec3 place) {
#if MORPHING
	return place + modelDelta(0);
#else
	return place;
#endif
}

vec3 morphedModelNormal(vec3 normal) {
#if MORPHING && MORPHING_NORMALS
	return normal + modelDelta(3);
#else
	return normal;
#endif
}

vec3 bentPlace(vec3 place) {
#if SKINNING
	return movedByBones(vec4(place, 1.0));
#else
	return place;
#endif
}

vec3 bentDirection(vec3 direction) {
#if SKINNING
	return movedByBones(vec4(direction, 0.0));
#else
	return direction;
#endif
}

float boneOpacity() {
#if SKINNING && SKINNING_ALPHA
	return dot(a_BlendWeights, vec4(g_BonesAlpha[boneAt(a_BlendIndices.x)], g_BonesAlpha[boneAt(a_BlendIndices.y)],
		g_BonesAlpha[boneAt(a_BlendIndices.z)], g_BonesAlpha[boneAt(a_BlendIndices.w)]));
#else
	return 1.0;
#endif
}
