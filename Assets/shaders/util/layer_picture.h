// A layer's picture in its colour, blended with what lies behind it when a blend mode asks for that.
#include "util/behind.h"
#if BLENDMODE
#include "util/blending.h"
#endif

uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec4 g_Color4; // {"hidden":true,"default":"1 1 1 1"}
#if BLENDMODE
uniform sampler2D g_Texture4; // {"hidden":true,"default":"_rt_behind"}
#endif
#if CLIPPINGTARGET && CLIPPINGUVS
uniform sampler2D g_Texture8; // {"hidden":true}
#endif

varying vec2 v_TexCoord;
#if SPRITESHEET && PRELIGHTING == 0
uniform vec4 g_Texture0Resolution;
varying vec4 v_Frame;
#include "util/sheet_frame.h"
#endif
#if BLENDMODE
varying vec3 v_Behind;
#endif
#if CLIPPINGUVS
varying vec3 v_Screen;
#endif
#if SKINNING_ALPHA
varying float v_BoneOpacity;
#endif

#include "util/layer_light.h"
#include "util/picture.h"

void main() {
#if SPRITESHEET && PRELIGHTING == 0
	vec4 color = Picture(PlaceInFrame(v_TexCoord, fwidth(v_TexCoord), v_Frame, g_Texture0Resolution.xy)) * g_Color4;
#else
	vec4 color = Picture(v_TexCoord) * g_Color4;
#endif
	color.rgb = InLightAndFog(color.rgb);
#if SKINNING_ALPHA
	color.a *= v_BoneOpacity;
#endif
#if CLIPPINGTARGET && CLIPPINGUVS
	color.a *= texSample2D(g_Texture8, PlaceInPicture(v_Screen)).r;
#endif
#if BLENDMODE
	// Where nothing lies behind the layer, it comes as it is.
	vec4 base = texSample2D(g_Texture4, PlaceInPicture(v_Behind));
	vec3 mixed = lerp(color.rgb, blended(BLENDMODE, Unweighed(base).rgb, color.rgb, 1.0), base.a);
	float opacity = saturate(color.a);
	color = Unweighed(vec4(lerp(base.rgb, mixed, opacity), lerp(base.a, 1.0, opacity)));
#endif
	gl_FragColor = color;
}
