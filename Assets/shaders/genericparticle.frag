// A sprite's picture in the particle's colour.
// [COMBO] {"material":"Fog","combo":"FOG","type":"options","default":1}
uniform sampler2D g_Texture0; // {"hidden":true,"default":"util/white"}

#include "util/particle_fog.h"
#include "util/picture.h"

varying vec2 v_TexCoord;
varying vec4 v_Color;
#if SPRITESHEET
uniform vec4 g_Texture0Resolution;
varying vec4 v_Frame;
#if SPRITESHEETBLEND
varying vec3 v_NextFrame;
#endif
#include "util/sheet_frame.h"
#endif

void main() {
#if SPRITESHEET
	vec2 place = PlaceInFrame(v_TexCoord, fwidth(v_TexCoord), v_Frame, g_Texture0Resolution.xy);
	vec4 color = Picture(place);
#if SPRITESHEETBLEND
	color = mix(color, Picture(place + v_NextFrame.xy), v_NextFrame.z);
#endif
#else
	vec4 color = Picture(v_TexCoord);
#endif
	gl_FragColor = ParticleInFog(color * v_Color);
}
