// A rope's picture in the colours of its particles. The picture's width lies across the rope, its top at the start.
// [COMBO] {"material":"Fog","combo":"FOG","type":"options","default":1}
uniform sampler2D g_Texture0; // {"hidden":true,"default":"util/white"}

#include "util/particle_fog.h"
#include "util/picture.h"

uniform vec4 g_Texture0Resolution; // as stored; of the picture within
#if SPRITESHEET
uniform vec4 g_Texture0Rotation;
uniform vec2 g_Texture0Translation;
#include "util/sheet_frame.h"
#endif

varying vec2 v_TexCoord;
varying vec4 v_Color;

// Where that place lies in the texture.
vec2 PlaceInTexture(vec2 place, vec4 size) {
#if SPRITESHEET
	// A rope has no age of its own: its sheet plays by the scene's clock.
	return g_Texture0Translation + place.x * g_Texture0Rotation.xy + place.y * g_Texture0Rotation.zw;
#else
	return place * size.zw / size.xy;
#endif
}

void main() {
	vec4 size = max(g_Texture0Resolution, vec4(1.0, 1.0, 1.0, 1.0));
	vec2 place = PlaceInTexture(v_TexCoord, size);
	vec2 across = ddx(place) * size.xy;
	vec2 down = ddy(place) * size.xy;
	// Left to choose the level, the sampler would take the smallest wherever the picture begins again.
	float level = 0.5 * log2(max(dot(across, across), dot(down, down)));
	// A picture that is only a part of its texture can't be repeated by the sampler.
	vec2 once = PlaceInTexture(vec2(v_TexCoord.x, frac(v_TexCoord.y)), size);
#if SPRITESHEET
	vec4 frame = vec4(g_Texture0Translation, PlaceInTexture(vec2(1.0, 1.0), size));
	place = PlaceInFrame(once, fwidth(place), frame, size.xy);
#else
	if (size.w < size.y) place = once;
#endif
	gl_FragColor = ParticleInFog(ColorOf(texSample2DLod(g_Texture0, place, level)) * v_Color);
}
