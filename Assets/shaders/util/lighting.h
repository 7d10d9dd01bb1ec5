// What the scene's lights need of a fragment shader that they shine on. It takes the textures 6 and 7.
//
//   vec3 lit = LitSurface(place, color, normal, towardsEye, roughness, metallic);
//
// The shader switches LIGHTING on. Vectors are in the world; normal and towardsEye have length 1.
#include "util/falloff.h"

uniform vec3 g_LightAmbientColor;
// Declared without shadows too: by this default the engine knows the materials that it compiles anew when shadows come.
uniform sampler2DComparison g_Texture6; // {"hidden":true,"default":"_rt_shadowAtlas"}
#if LIGHTS_COOKIE
uniform sampler2D g_Texture7; // {"hidden":true,"default":"_alias_lightCookie"}
#define COOKIE_SAMPLER g_Texture7
#endif

#include "util/shadows.h"

// The share of a light's colour that a surface sends to the eye.
vec3 Reflected(vec3 normal, vec3 towardsLight, vec3 towardsEye, vec3 color, vec3 specularTint, vec3 baseReflectance,
	float roughness, float metallic) {
	vec3 between = Direction(towardsLight + towardsEye);
	float facing = saturate(dot(normal, between));
	float square = saturate(dot(towardsLight, between));
	float width = max(roughness * roughness, 0.01);
	float spread = width / (facing * facing * (width * width - 1.0) + 1.0);
	float grazing = 1.0 - square;
	float grazing2 = grazing * grazing;
	vec3 mirrored = mix(baseReflectance, CAST3(1.0), grazing2 * grazing2 * grazing);
	vec3 highlight = specularTint * mirrored * (spread * spread / (4.0 * max(square * square, 0.1)));
	return (color * (1.0 - metallic) + highlight) * saturate(dot(normal, towardsLight));
}

vec3 ComputePBRLightShadowInfinite(vec3 normal, vec3 towardsLight, vec3 towardsEye, vec3 color, vec3 lightColor,
	vec3 specularTint, vec3 baseReflectance, float roughness, float metallic, float shadow) {
	return lightColor * shadow *
		Reflected(normal, Direction(towardsLight), towardsEye, color, specularTint, baseReflectance, roughness, metallic);
}

vec3 ComputePBRLightShadow(vec3 normal, vec3 lightDelta, vec3 towardsEye, vec3 color, vec3 lightColor, float radius,
	float exponent, vec3 specularTint, vec3 baseReflectance, float roughness, float metallic, float shadow) {
	// A cone without a width arrives as no number, which is not above 0.
	vec3 arriving = dot(lightColor, lightColor) > 0.0 ? lightColor : CAST3(0.0);
	return ComputePBRLightShadowInfinite(normal, lightDelta, towardsEye, color,
		arriving * Falloff(length(lightDelta), radius, exponent), specularTint, baseReflectance, roughness, metallic, shadow);
}

// From a place to the nearest point of a tube.
vec3 PointSegmentDelta(vec3 place, vec3 a, vec3 b) {
	vec3 along = b - a;
	return a + along * saturate(dot(place - a, along) / max(dot(along, along), 1e-12)) - place;
}

#if LIGHTS_POINT || LIGHTS_SPOT || LIGHTS_TUBE || LIGHTS_DIRECTIONAL
#require LightingV1
#else
// Scenes that declare no lights may have four of an older kind.
uniform vec4 g_LightsPosition[4];
uniform vec4 g_LightsColorRadius[4];

vec3 PerformLighting_V1(vec3 place, vec3 color, vec3 normal, vec3 towardsEye, vec3 specularTint, vec3 baseReflectance,
	float roughness, float metallic) {
	vec3 light = CAST3(0.0);
	for (int i = 0; i < 4; ++i) {
		light += ComputePBRLightShadow(normal, g_LightsPosition[i].xyz - place, towardsEye, color, g_LightsColorRadius[i].rgb,
			g_LightsColorRadius[i].w, 2.0, specularTint, baseReflectance, roughness, metallic, 1.0);
	}
	return light;
}
#endif

vec3 LitSurface(vec3 place, vec3 color, vec3 normal, vec3 towardsEye, float roughness, float metallic) {
	return color * g_LightAmbientColor +
		PerformLighting_V1(place, color, normal, towardsEye, CAST3(1.0), mix(CAST3(0.04), color, metallic), roughness, metallic);
}
