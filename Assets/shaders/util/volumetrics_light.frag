// The light that the air sends along one ray. The ray is the same whether the eye is outside the volume or in it.
#include "util/falloff.h"
#include "util/shadow_atlas.h"

#if SHADOW
uniform sampler2DComparison g_Texture0; // {"hidden":true}
#endif
uniform sampler2D g_Texture1; // {"hidden":true}
#if COOKIE
uniform sampler2D g_Texture2; // {"hidden":true}
#endif
uniform sampler2D g_Texture3; // {"hidden":true}
uniform vec4 g_Texture1Resolution;
uniform vec4 g_Texture3Resolution;

uniform mat4 g_EffectModelMatrix; // from the screen to the world
uniform mat4 g_AltModelMatrix;    // from the world to a spot light's picture
uniform vec4 g_RenderVar0;        // the light's tile of the shadow atlas
uniform vec4 g_RenderVar1;        // radius, cosines of the inner and outer cone, intensity
uniform vec4 g_RenderVar2;        // position, density
uniform vec4 g_RenderVar3;        // a spot light's axis; what gives the depth in a point light's shadow
uniform vec4 g_RenderVar4;        // colour, exponent

varying vec3 v_Screen;

#if QUALITY >= 4
#define STEPS 64
#elif QUALITY == 3
#define STEPS 40
#elif QUALITY == 2
#define STEPS 16
#else
#define STEPS 10
#endif

// Narrows a stretch of the ray to where a value is positive that grows by so much along it.
vec2 Within(vec2 stretch, float value, float growth) {
	float zero = -value / (abs(growth) > 1e-12 ? growth : 1e-12);
	return growth >= -1e-12 ? vec2(max(stretch.x, zero), stretch.y) : vec2(stretch.x, min(stretch.y, zero));
}

// The depth at which the ray meets the scene or leaves the volume.
float EndDepth(vec2 onScreen) {
	vec2 scene = (floor(onScreen * g_Texture1Resolution.xy) + 0.5) / g_Texture1Resolution.xy;
	return min(texSample2DLod(g_Texture1, scene, 0.0).r, texSample2DLod(g_Texture3, onScreen, 0.0).r);
}

// Neighbouring pixels step through the air out of step, so that a shadow's edge leaves no stripes.
float Stagger(vec2 pixel) {
	return frac(dot(floor(pixel), vec2(0.7548777, 0.5698403)));
}

vec3 Arriving(vec3 fromLight, vec4 clipped) {
	vec3 light = CAST3(Falloff(length(fromLight), g_RenderVar1.x, g_RenderVar4.w));
#if POINTLIGHT
#if SHADOW
	vec3 inAtlas = InPointTile(fromLight, g_RenderVar3, g_RenderVar0);
	light *= texSample2DCompare(g_Texture0, inAtlas.xy, inAtlas.z);
#endif
#else
	vec3 projected = InLightPicture(clipped);
#if COOKIE
	light *= texSample2DLod(g_Texture2, projected.xy, 0.0).rgb;
#else
	float inCone = saturate((dot(Direction(fromLight), g_RenderVar3.xyz) - g_RenderVar1.z) / max(g_RenderVar1.y - g_RenderVar1.z, 1e-6));
	light *= inCone * inCone * (3.0 - 2.0 * inCone);
#endif
#if SHADOW
	vec2 inTile = clamp(projected.xy, CAST2(0.5 / SHADOW_TILE), CAST2(1.0 - 0.5 / SHADOW_TILE));
	light *= texSample2DCompare(g_Texture0, g_RenderVar0.xy + inTile * g_RenderVar0.zw, projected.z);
#endif
#endif
	return light;
}

void main() {
	vec2 ndc = v_Screen.xy / v_Screen.z;
	vec2 onScreen = ndc * vec2(0.5, -0.5) + 0.5;
	vec4 nearPoint = mul(vec4(ndc, 0.0, 1.0), g_EffectModelMatrix);
	vec4 deeper = mul(vec4(0.0, 0.0, 1.0, 0.0), g_EffectModelMatrix);
	vec3 start = nearPoint.xyz / nearPoint.w;
	vec3 ray = Direction(deeper.xyz - start * deeper.w);

	float radius = max(g_RenderVar1.x, 1e-6);
	vec3 startFromLight = start - g_RenderVar2.xyz;
	float nearest = -dot(startFromLight, ray);
	vec3 passing = startFromLight + ray * nearest;
	float halfChord = sqrt(max(radius * radius - dot(passing, passing), 0.0));
	vec2 stretch = vec2(max(nearest - halfChord, 0.0), nearest + halfChord);

	vec4 end = nearPoint + deeper * EndDepth(onScreen);
	if (end.w > 0.0) {
		stretch.y = min(stretch.y, dot(end.xyz / end.w - start, ray));
	}

	vec4 clipped = mul(vec4(start, 1.0), g_AltModelMatrix);
	vec4 clippedRay = mul(vec4(ray, 0.0), g_AltModelMatrix);
#if POINTLIGHT == 0
	stretch = Within(stretch, clipped.w + clipped.x, clippedRay.w + clippedRay.x);
	stretch = Within(stretch, clipped.w - clipped.x, clippedRay.w - clippedRay.x);
	stretch = Within(stretch, clipped.w + clipped.y, clippedRay.w + clippedRay.y);
	stretch = Within(stretch, clipped.w - clipped.y, clippedRay.w - clippedRay.y);
#endif

	vec3 glow = CAST3(0.0);
	if (stretch.y > stretch.x) {
		float stride = (stretch.y - stretch.x) / float(STEPS);
		float along = stretch.x + stride * Stagger(onScreen * g_Texture3Resolution.xy);
		for (int i = 0; i < STEPS; ++i) {
			glow += Arriving(startFromLight + ray * along, clipped + clippedRay * along);
			along += stride;
		}
		glow *= g_RenderVar4.rgb * (0.1 * g_RenderVar1.w * g_RenderVar2.w * stride / radius);
	}
	gl_FragColor = vec4(glow, 1.0);
}
