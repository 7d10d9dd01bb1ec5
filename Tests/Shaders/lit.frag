// A surface under the lights of the scene, or at full brightness without any.
// [COMBO] {"material":"Lighting","combo":"LIGHTING","type":"options","default":0}
// [COMBO] {"material":"Normal map","combo":"NORMALMAP","type":"options","default":0}

uniform sampler2D g_Texture0; // {"label":"Colour","default":"util/white"}
uniform sampler2D g_Texture1; // {"label":"Normals","combo":"NORMALMAP","components":[{"label":"Metal","combo":"METAL"}]}
uniform sampler2D g_Texture2; // {"label":"Cookie","default":"util/white"}
uniform sampler2DShadow g_Texture3; // {"hidden":true}
uniform vec3 g_LightAmbientColor;

varying vec2 v_TexCoord;
varying vec3 v_WorldPos;
varying vec3 v_Normal;
varying vec3 v_View;

#define COOKIE_SAMPLER g_Texture2
#include "lights.h"
#require LightingV1

void main() {
	float4 albedo = texSample2D(g_Texture0, v_TexCoord);
	float3 normal = normalize(v_Normal);
#if NORMALMAP
	normal = normalize(normal + float3(texSample2D(g_Texture1, v_TexCoord).xy * 2 - 1, 0));
#endif
#if LIGHTING
	float3 light = PerformLighting_V1(v_WorldPos, albedo.rgb, normal, normalize(v_View), CAST3(1), CAST3(0.04), 0.5, 0.0);
	gl_FragColor = float4(light + g_LightAmbientColor * albedo, albedo.a);
#else
	gl_FragColor = albedo;
#endif
}
