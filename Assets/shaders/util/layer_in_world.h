// Tells util/layer_light.h where in the world a layer's vertex has gone. Layers without light and fog pay nothing.
#if LIGHTING
uniform mat4 g_ModelMatrix;
varying vec3 v_LitPlace;
varying vec3 v_Plane;
#endif
#if FOG_DIST || FOG_HEIGHT
// A layer may be fogged on its way into its effects, where g_ModelMatrix leaves it unmoved.
uniform mat4 g_LayerModelMatrix;
varying vec3 v_FoggedPlace;
#endif

void PlaceInWorld(vec3 position) {
#if LIGHTING
	v_LitPlace = mul(vec4(position, 1.0), g_ModelMatrix).xyz;
	v_Plane = cross(mul(vec4(1.0, 0.0, 0.0, 0.0), g_ModelMatrix).xyz, mul(vec4(0.0, 1.0, 0.0, 0.0), g_ModelMatrix).xyz);
#endif
#if FOG_DIST || FOG_HEIGHT
	v_FoggedPlace = mul(vec4(position, 1.0), g_LayerModelMatrix).xyz;
#endif
}
