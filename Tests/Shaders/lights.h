// What the scene's lights need of a shader that is lit: simple diffuse light, without highlights.
#include "common.h"

float3 ComputePBRLightShadow(float3 normal, float3 lightDelta, float3 viewVector, float3 albedo, float3 lightColor,
	float radius, float exponent, float3 specularTint, float3 baseReflectance, float roughness, float metallic, float shadow) {
	float distance2 = dot(lightDelta, lightDelta);
	float falloff = pow(saturate(1.0 - sqrt(distance2) / max(radius, 0.001)), max(exponent, 1.0));
	return albedo * lightColor * (saturate(dot(normal, normalize(lightDelta))) * falloff * shadow * (1.0 - metallic));
}

float3 ComputePBRLightShadowInfinite(float3 normal, float3 direction, float3 viewVector, float3 albedo, float3 lightColor,
	float3 specularTint, float3 baseReflectance, float roughness, float metallic, float shadow) {
	return albedo * lightColor * (saturate(dot(normal, -direction)) * shadow);
}

float3 CalculateProjectedCoords(float3 worldPos, mat4 projection) {
	float4 projected = mul(float4(worldPos, 1.0), projection);
	return projected.xyz / projected.w * 0.5 + 0.5;
}

float4 CalculateProjectedCoordsPoint(float3 worldPos, float3 origin, float4 projection, float4 transform) {
	float3 delta = worldPos - origin;
	return float4(delta.xy * transform.xy + transform.zw, length(delta) * projection.x, 1.0);
}

float4 CalculateProjectedCoordsCascades(float3 worldPos, mat4 projection) {
	float3 projected = CalculateProjectedCoords(worldPos, projection);
	return float4(projected, step(0.5, max(abs(projected.x - 0.5), abs(projected.y - 0.5))));
}

float PerformShadowMapping(float3 projected, float4 transform) {
	return texSample2DCompare(g_Texture3, projected.xy * transform.xy + transform.zw, projected.z);
}

float PerformPointShadowMapping(float4 projected) {
	return texSample2DCompare(g_Texture3, projected.xy, projected.z);
}

float3 PointSegmentDelta(float3 place, float3 a, float3 b) {
	float3 along = b - a;
	float part = saturate(dot(place - a, along) / max(dot(along, along), 0.0001));
	return lerp(a, b, part) - place;
}
