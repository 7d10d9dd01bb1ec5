// One corner of a piece of rope. Neighbours agree on the direction where they meet, so a bend opens no gap.
// A trail that fades (TRAILFADEALPHA, TRAILFADESIZE) has that in its vertices already.
attribute vec4 a_PositionVec4; // the start; half the width there
attribute vec4 a_TexCoordVec4; // the end; the picture's length in pieces, and one more
attribute vec4 a_TexCoordVec4C1; // a point before the start; the piece's number
#if THICKFORMAT
attribute vec4 a_TexCoordVec4C2; // a point after the end; half the width at the end
attribute vec4 a_TexCoordVec4C3; // the colour at the end
#define AFTER a_TexCoordVec4C2
#define END_COLOR a_TexCoordVec4C3
#else
attribute vec4 a_TexCoordVec3C2;
#define AFTER a_TexCoordVec3C2
#define END_COLOR a_Color
#endif
attribute vec4 a_Color;

varying vec4 v_Color;

#if GS_ENABLED

// The wallpaper's geometry stage gets the whole piece, in the layer's space.
varying vec4 v_Start;
varying vec4 v_End;
varying vec4 v_Before;
varying vec4 v_After;
varying vec4 v_EndColor;

void main() {
	gl_Position = vec4(a_PositionVec4.xyz, 1.0);
	v_Start = a_PositionVec4;
	v_End = a_TexCoordVec4;
	v_Before = a_TexCoordVec4C1;
	v_After = AFTER;
	v_Color = a_Color;
	v_EndColor = END_COLOR;
}

#else

// Which corner: the side, and 1 at the end.
#if THICKFORMAT
attribute vec4 a_TexCoordC4;
#define CORNER a_TexCoordC4
#else
attribute vec4 a_TexCoordC3;
#define CORNER a_TexCoordC3
#endif

uniform vec3 g_OrientationRight;
uniform vec3 g_OrientationUp;
uniform vec3 g_OrientationForward;
#if TRAILRENDERER
uniform vec4 g_RenderVar0; // x: the trail's samples, unless it scrolls; z: how far the time is between two of them
uniform float g_RopePieces; // between two samples
#endif

varying vec2 v_TexCoord;

#include "util/particle_place.h"

vec3 Aside(vec3 direction) {
#if ORIENTATION == 1
	return g_OrientationUp;
#else
	vec3 aside = cross(g_OrientationForward, direction);
	return dot(aside, aside) > 0.0 ? normalize(aside) : g_OrientationRight;
#endif
}

void main() {
	float along = CORNER.y;
	float span = a_TexCoordVec4.w - 1.0;
#if TRAILRENDERER
	// A trail's first stretch grows until the next sample is taken.
	float grown = g_RenderVar0.z * g_RopePieces;
#if !TRAILSCROLLALPHA
	// And its last shrinks by as much, or the tail would jump when the oldest sample goes.
	float longest = (g_RenderVar0.x - 1.0) * g_RopePieces;
	along = min(along, saturate(longest + g_RopePieces - grown - a_TexCoordVec4C1.w));
	if (span < longest - 0.01) span += grown;
#endif
	float place = a_TexCoordVec4C1.w + along;
	place = place < g_RopePieces ? place * g_RenderVar0.z : place - g_RopePieces + grown;
#else
	float place = a_TexCoordVec4C1.w + along;
#endif
	v_TexCoord = vec2(CORNER.x, abs(span) > 0.0001 ? place / span : 0.0);

	vec3 start = a_PositionVec4.xyz;
	vec3 end = a_TexCoordVec4.xyz;
	vec3 aside = Aside(mix(end - a_TexCoordVec4C1.xyz, AFTER.xyz - start, along));
	float halfWidth = mix(a_PositionVec4.w, AFTER.w, along);
	vec3 position = mix(start, end, along) + aside * halfWidth * (CORNER.x * 2.0 - 1.0);
	PlaceCorner(position);
	v_Color = mix(a_Color, END_COLOR, along);
}

#endif
