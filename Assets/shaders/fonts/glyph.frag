// The glyphs of a text. The atlas holds their coverage, or with MSDF their distance fields, from which outline, blur and
// shadow are drawn too, each in quads of its own. With COLORFONT they have colours of their own.
// Engine/src/Scene/Text/Emission/GlyphPaint.cpp does the same for particles.
// [COMBO] {"combo":"GLYPHPARTS","default":1}
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Color4;

uniform vec4 g_Texture0Resolution;

varying vec2 v_TexCoord;

#if MSDF
#if COLORFONT
uniform sampler2D g_Texture1; // {"hidden":true}
#endif

// In pixels of the field.
uniform vec4 g_RenderVar0; // distance range, outline width, blur width, shadow softness
uniform vec4 g_RenderVar1; // outline colour, shadow offset x
uniform vec4 g_RenderVar2; // shadow colour, shadow offset y
uniform vec4 g_RenderVar3; // shadow opacity
uniform float g_AddsLight; // 1 where the text is added to what lies behind it, and hides nothing

varying float v_Part; // 0 the letter itself, 1 its outline, 2 its shadow

vec3 pixelOfField(vec2 corner, float right, float down) {
	return texSample2DLod(g_Texture0, (corner + vec2(right, down)) / g_Texture0Resolution.xy, 0.0).rgb;
}

// Above 0 inside the ink, in pixels of the field. What lies between those is worked out here, since a driver may round it
// to the 8 bits that they have, and large letters get jagged edges.
float inside(vec2 at) {
	vec2 place = at * g_Texture0Resolution.xy - 0.5;
	vec2 share = frac(place), corner = floor(place) + 0.5;
	vec3 field = mix(mix(pixelOfField(corner, 0.0, 0.0), pixelOfField(corner, 1.0, 0.0), share.x),
			mix(pixelOfField(corner, 0.0, 1.0), pixelOfField(corner, 1.0, 1.0), share.x), share.y);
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
	float letter = covered(depth, magnified);
	float whole = letter;
#if OUTLINE_ENABLED
	whole = covered(depth + g_RenderVar0.y, magnified);
	letter *= whole;
#endif
#if COLORFONT
	vec4 color = vec4(texSample2D(g_Texture1, v_TexCoord).rgb, g_Color4.a * letter);
#else
	vec4 color = vec4(g_Color4.rgb, g_Color4.a * letter);
#endif

	// What is drawn over these two hides its share of them.
#if OUTLINE_ENABLED
	if (v_Part > 0.5) {
		float seen = g_AddsLight > 0.5 ? 1.0 : 1.0 - color.a;
		color = vec4(g_RenderVar1.rgb, g_Color4.a * (whole - letter) / max(seen, 0.000001));
	}
#endif
#if DROP_SHADOW_ENABLED
	if (v_Part > 1.5) {
		float shadow = saturate(g_RenderVar3.x * softEdge(depth + g_RenderVar0.y, g_RenderVar0.w));
		color = vec4(g_RenderVar2.rgb, g_Color4.a * shadow);
	}
#endif
	gl_FragColor = color;
}

#else
varying vec2 v_FromMiddle; // of the glyph's cell in the atlas
varying vec2 v_Reach; // from there to the blank pixels around it

// The mean of what lies under the pixel, in colours times opacity where the glyphs have colours.
vec4 reduced(vec2 across, vec2 down, float pixels) {
	vec2 middle = v_TexCoord - v_FromMiddle;
	int reads = int(ceil(min(pixels, 8.0) - 0.01));
	vec4 sum = vec4(0.0, 0.0, 0.0, 0.0);
	for (int row = 0; row < reads; ++row) {
		for (int column = 0; column < reads; ++column) {
			vec2 share = (vec2(float(column), float(row)) + 0.5) / float(reads) - 0.5;
			vec2 at = clamp(v_FromMiddle + across * share.x + down * share.y, -v_Reach, v_Reach);
			vec4 texel = texSample2DLod(g_Texture0, middle + at, 0.0);
#if COLORFONT
			texel.rgb *= texel.a;
#endif
			sum += texel;
		}
	}
	return sum / float(reads * reads);
}

void main() {
	vec2 across = ddx(v_TexCoord), down = ddy(v_TexCoord);
	float pixels = max(length(across * g_Texture0Resolution.xy), length(down * g_Texture0Resolution.xy));
	vec4 texel;
	if (pixels > 1.01) {
		texel = reduced(across, down, pixels);
#if COLORFONT
		texel.rgb /= max(texel.a, 0.000001);
#endif
	} else {
		vec2 at = clamp(v_FromMiddle, -v_Reach, v_Reach);
		texel = texSample2DLod(g_Texture0, v_TexCoord - v_FromMiddle + at, 0.0);
	}
#if COLORFONT
	gl_FragColor = vec4(texel.rgb, g_Color4.a * texel.a);
#else
	gl_FragColor = vec4(g_Color4.rgb, g_Color4.a * texel.r);
#endif
}

#endif
