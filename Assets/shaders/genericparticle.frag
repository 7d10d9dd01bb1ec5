// A sprite's picture in the particle's colour.
#include "util/particle_picture.h"

varying vec2 v_TexCoord;
varying vec4 v_Color;
#if SPRITESHEET && SPRITESHEETBLEND
varying vec3 v_NextFrame;
#endif

void main() {
	vec4 color = ParticlePicture(v_TexCoord);
#if SPRITESHEET && SPRITESHEETBLEND
	color = mix(color, ParticlePicture(v_NextFrame.xy), v_NextFrame.z);
#endif
	gl_FragColor = color * v_Color;
}
