// A layer where it stands in the scene.
attribute vec3 a_Position;
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;
#if SPRITESHEET
uniform vec4 g_Texture0Rotation;
uniform vec2 g_Texture0Translation;
#endif

varying vec2 v_TexCoord;
#if BLENDMODE
varying vec3 v_Screen;
#endif

#include "util/layer_in_world.h"

void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	PlaceInWorld(a_Position);
	v_TexCoord = a_TexCoord;
#if SPRITESHEET && PRELIGHTING == 0
	// The frame of a sprite sheet that shows now.
	v_TexCoord = g_Texture0Translation + a_TexCoord.x * g_Texture0Rotation.xy + a_TexCoord.y * g_Texture0Rotation.zw;
#endif
#if BLENDMODE
	v_Screen = gl_Position.xyw;
#endif
}
