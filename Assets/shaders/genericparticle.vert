// One corner of a sprite. It is as wide as the particle's size, and as high as its picture's shape asks.
attribute vec3 a_Position;
attribute vec4 a_TexCoordVec4; // the corner, from the top left; the turn in its plane; half the size
attribute vec4 a_Color;
#if THICKFORMAT || SPRITESHEET || TRAILRENDERER
attribute vec4 a_TexCoordVec4C1; // the velocity; how often the sheet has run through
#endif
attribute vec2 a_TexCoordC2; // the turns about x and y

uniform vec3 g_OrientationRight;
uniform vec3 g_OrientationUp;
uniform vec3 g_OrientationForward;
uniform vec4 g_Texture0Resolution; // as stored; of the picture within
#if TRAILRENDERER
uniform vec4 g_RenderVar0; // the stretch for a unit of speed; the most; the least
#endif
#if SPRITESHEET
uniform vec4 g_RenderVar1; // a frame's width and height in the texture; how many there are; height over width
#endif

varying vec2 v_TexCoord;
varying vec4 v_Color;
#if SPRITESHEET
varying vec4 v_Frame; // two opposite corners
#if SPRITESHEETBLEND
varying vec3 v_NextFrame; // how far away it is; how much of it shows
#endif
#endif

#include "util/particle_place.h"

vec2 Turned(vec2 v, float angle) {
	return vec2(v.x * cos(angle) - v.y * sin(angle), v.x * sin(angle) + v.y * cos(angle));
}

#if SPRITESHEET
// Frames lie in rows, from the top left.
vec2 FrameStart(float frame, float pictureWidth) {
#if SPRITESHEETBLENDNPOT
	// The width has been cut to whole frames.
	float columns = max(floor(pictureWidth / g_RenderVar1.x + 0.5), 1.0);
#else
	float columns = max(floor(pictureWidth / g_RenderVar1.x + 0.01), 1.0);
#endif
	float row = floor((frame + 0.5) / columns);
	return vec2(frame - row * columns, row) * g_RenderVar1.xy;
}
#endif

void main() {
	vec4 size = max(g_Texture0Resolution, vec4(1.0, 1.0, 1.0, 1.0));
	vec2 picture = size.zw / size.xy;
#if SPRITESHEET
	float tallness = g_RenderVar1.w;
	float frame = frac(a_TexCoordVec4C1.w) * g_RenderVar1.z;
	float last = g_RenderVar1.z - 1.0;
	vec2 start = FrameStart(min(floor(frame), last), picture.x);
	v_TexCoord = start + a_TexCoordVec4.xy * g_RenderVar1.xy;
	v_Frame = vec4(start, start + g_RenderVar1.xy);
#if SPRITESHEETBLEND
	v_NextFrame = vec3(FrameStart(min(floor(frame) + 1.0, last), picture.x) - start, frac(frame));
#endif
#else
	float tallness = size.w / size.z;
	v_TexCoord = a_TexCoordVec4.xy * picture;
#endif

	vec2 corner = (a_TexCoordVec4.xy - 0.5) * vec2(2.0, -2.0 * tallness) * a_TexCoordVec4.w;
#if TRAILRENDERER
	// The top of the picture leads.
	float speed = length(a_TexCoordVec4C1.xyz);
	vec3 ahead = speed > 0.0 ? a_TexCoordVec4C1.xyz / speed : g_OrientationUp;
	vec3 aside = cross(ahead, g_OrientationForward);
	aside = length(aside) > 0.0001 ? normalize(aside) : g_OrientationRight;
	float stretch = max(min(speed * g_RenderVar0.x, g_RenderVar0.y), g_RenderVar0.z);
	vec3 offset = aside * corner.x + ahead * corner.y * stretch;
#else
	vec3 turned = vec3(corner, 0.0);
	turned.yz = Turned(turned.yz, a_TexCoordC2.x);
	turned.zx = Turned(turned.zx, a_TexCoordC2.y);
	turned.xy = Turned(turned.xy, a_TexCoordVec4.z);
	vec3 offset = g_OrientationRight * turned.x + g_OrientationUp * turned.y + g_OrientationForward * turned.z;
#endif
	PlaceCorner(a_Position + offset);
	v_Color = a_Color;
}
