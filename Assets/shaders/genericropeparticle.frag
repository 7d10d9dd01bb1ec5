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

void main() {
	vec4 size = max(g_Texture0Resolution, vec4(1.0, 1.0, 1.0, 1.0));
	// A picture that is only a part of its texture can't be repeated by the sampler.
	vec2 once = vec2(v_TexCoord.x, frac(v_TexCoord.y));
#if SPRITESHEET
	// A rope has no age of its own: its sheet plays by the scene's clock.
	vec2 place = g_Texture0Translation + once.x * g_Texture0Rotation.xy + once.y * g_Texture0Rotation.zw;
	vec4 frame = InnerFrame(g_Texture0Translation, g_Texture0Translation + g_Texture0Rotation.xy + g_Texture0Rotation.zw,
	                        size.xy);
	place = clamp(place, frame.xy, frame.zw);
#else
	vec2 place = (size.w < size.y ? once : v_TexCoord) * size.zw / size.xy;
#endif
	gl_FragColor = ParticleInFog(Picture(place) * v_Color);
}
