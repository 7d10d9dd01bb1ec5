// A layer where it stands in the scene; a puppet, as its morphs and bones bend it.
#include "util/bending.h"

#if MORPHING
attribute vec4 a_PositionVec4;
#else
attribute vec3 a_Position;
#endif
attribute vec2 a_TexCoord;

uniform mat4 g_ModelViewProjectionMatrix;
#if SPRITESHEET && PRELIGHTING == 0
uniform vec4 g_Texture0Rotation;
uniform vec2 g_Texture0Translation;
varying vec4 v_Frame; // two opposite corners
#endif

varying vec2 v_TexCoord;
#if BLENDMODE
varying vec3 v_Behind;
#if EFFECTINPUT
uniform mat4 g_EffectModelViewProjectionMatrix;
#endif
#endif
#if CLIPPINGUVS
varying vec3 v_Screen;
#endif
#if SKINNING_ALPHA
varying float v_BoneOpacity;
#endif

#include "util/layer_in_world.h"

void main() {
#if MORPHING
	vec3 place = bentPlace(morphedPuppetPlace(a_PositionVec4));
#else
	vec3 place = bentPlace(a_Position);
#endif
	gl_Position = mul(vec4(place, 1.0), g_ModelViewProjectionMatrix);
	PlaceInWorld(place);
	v_TexCoord = a_TexCoord;
#if SPRITESHEET && PRELIGHTING == 0
	// The frame of a sprite sheet that shows now.
	v_TexCoord = g_Texture0Translation + a_TexCoord.x * g_Texture0Rotation.xy + a_TexCoord.y * g_Texture0Rotation.zw;
	v_Frame = vec4(g_Texture0Translation, g_Texture0Translation + g_Texture0Rotation.xy + g_Texture0Rotation.zw);
#endif
#if BLENDMODE
	v_Behind = gl_Position.xyw;
#if EFFECTINPUT
	// Effects begin on a picture of the layer alone, which stands elsewhere.
	v_Behind = mul(vec4(place, 1.0), g_EffectModelViewProjectionMatrix).xyw;
#endif
#endif
#if CLIPPINGUVS
	v_Screen = gl_Position.xyw;
#endif
#if SKINNING_ALPHA
	v_BoneOpacity = boneOpacity();
#endif
}
