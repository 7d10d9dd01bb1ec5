// A sprite's picture in the particle's colour.
// [COMBO] {"material":"Fog","combo":"FOG","type":"options","default":1}
uniform sampler2D g_Texture0; // {"hidden":true,"default":"util/white"}

#include "util/particle_fog.h"
#include "util/picture.h"

varying vec2 v_TexCoord;
varying vec4 v_Color;
#if SPRITESHEET && SPRITESHEETBLEND
varying vec3 v_NextFrame;
#endif

void main() {
	vec4 color = Picture(v_TexCoord);
#if SPRITESHEET && SPRITESHEETBLEND
	color = mix(color, Picture(v_NextFrame.xy), v_NextFrame.z);
#endif
	gl_FragColor = ParticleInFog(color * v_Color);
}
