// The glyphs of a text. The atlas holds their coverage, or with MSDF their distance fields, from which outline, blur and
// shadow are drawn too. With COLORFONT they have colours of their own. Engine/src/Scene/Text/Emission/GlyphPaint.cpp
// does the same for particles.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Color4;

varying vec2 v_TexCoord;

#if MSDF
#if COLORFONT
uniform sampler2D g_Texture1; // {"hidden":true}
#endif
uniform vec4 g_Texture0Resolution;

// In pixels of the field.
uniform vec4 g_RenderVar0; // distance range, outline width, blur width, shadow softness
uniform vec4 g_RenderVar1; // outline colour, shadow offset x
uniform vec4 g_RenderVar2; // shadow colour, shadow offset y
uniform vec4 g_RenderVar3; // shadow opacity

// Above 0 inside the ink, in pixels of the field.
float inside(vec2 at) {
	vec3 field = texSample2D(g_Texture0, at).rgb;
	return g_RenderVar0.x * (max(min(field.r, field.g), min(max(field.r, field.g), field.b)) - 0.5);
}

// Pixels of the screen per pixel of the field, so that an edge is one pixel wide however the text is scaled and turned.
float magnification() {
	vec2 across = ddx(v_TexCoord) * g_Texture0Resolution.xy;
	vec2 down = ddy(v_TexCoord) * g_Texture0Resolution.xy;
	vec2 perPixel = max(sqrt(across * across + down * down), vec2(0.0001, 0.0001));
	return max(0.5 / perPixel.x + 0.5 / perPixel.y, 1.0 / max(g_RenderVar0.x, 1.0));
}

float softEdge(float depth, float softness) {
	float width = max(softness, 0.5);
	return smoothstep(-width, width, depth);
}

float covered(float depth, float magnified) {
#if BLUR_ENABLED
	return softEdge(depth, g_RenderVar0.z);
#elif DROP_SHADOW_ENABLED
	return softEdge(depth * magnified, 0.5);
#else
	return saturate(depth * magnified + 0.5);
#endif
}

void main() {
	float depth = inside(v_TexCoord);
	float magnified = magnification();
#if COLORFONT
	vec3 color = texSample2D(g_Texture1, v_TexCoord).rgb;
#else
	vec3 color = g_Color4.rgb;
#endif

	float outline = 0.0;
#if OUTLINE_ENABLED
	outline = g_RenderVar0.y;
	color = mix(g_RenderVar1.rgb, color, covered(depth, magnified));
#endif
	float alpha = g_Color4.a * covered(depth + outline, magnified);

#if DROP_SHADOW_ENABLED
	float shadowDepth = inside(v_TexCoord - vec2(g_RenderVar1.w, g_RenderVar2.w) / g_Texture0Resolution.xy);
	float shadow = g_Color4.a * saturate(g_RenderVar3.x * softEdge(shadowDepth + outline, g_RenderVar0.w)) * (1.0 - alpha);
	color = (color * alpha + g_RenderVar2.rgb * shadow) / max(alpha + shadow, 0.000001);
	alpha += shadow;
#endif
	gl_FragColor = vec4(color, alpha);
}

#else

void main() {
	vec4 texel = texSample2D(g_Texture0, v_TexCoord);
#if COLORFONT
	gl_FragColor = vec4(texel.rgb, g_Color4.a * texel.a);
#else
	gl_FragColor = vec4(g_Color4.rgb, g_Color4.a * texel.r);
#endif
}

#endif
