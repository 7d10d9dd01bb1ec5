// One corner of a piece of rope. Neighbours agree on the direction where they meet, so a bend opens no gap.
// A trail that fades (TRAILFADEALPHA, TRAILFADESIZE) has that in its vertices, but for the stretch that shrinks.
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
uniform float g_RopePieces; // between two particles, or samples of a trail; 0: pieces are numbered along the picture
uniform float g_RopeRepeats; // of the picture
#if TRAILRENDERER
uniform vec4 g_RenderVar0; // x: the trail's samples, or its last piece if it scrolls; z: how far the time is between two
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

// How far a piece reaches to one side. In a bend that is narrower than the rope its two ends meet on the inner side; beyond
// that it would lie over itself.
float Reach(float halfWidth, vec3 aside, vec3 otherAside, vec3 toOther) {
	float turn = dot(cross(aside, otherAside), g_OrientationForward);
	float here = dot(cross(toOther, otherAside), g_OrientationForward);
	float there = dot(cross(toOther, aside), g_OrientationForward);
	return here * turn > 0.0 && there * turn > 0.0 ? min(halfWidth, here / turn) : halfWidth;
}

// How many stretches between particles lie before a piece. Near a particle pieces are short, and more so at the ends.
float StretchesBefore(float piece, float last) {
	float stretch = floor(piece / g_RopePieces);
	float t = smoothstep(0.0, 1.0, piece / g_RopePieces - stretch);
	float start = stretch < 0.5 ? 0.45 : 0.9;
	float end = stretch > last - 0.5 ? 2.55 : 2.1;
	return stretch + t * ((1.0 - t) * mix(start, end, t) + t * t);
}

void main() {
	float along = CORNER.y;
	float piece = a_TexCoordVec4C1.w;
	float pictureLength = a_TexCoordVec4.w - 1.0;
	float left = 1.0; // stretches of a trail until its end
#if TRAILRENDERER
	// A trail's first stretch grows until the next sample is taken, and its last shrinks by as much, or the tail would
	// jump when the oldest sample goes.
	float grown = g_RenderVar0.z;
#if TRAILSCROLLALPHA
	float longest = (g_RenderVar0.x + 1.0) / g_RopePieces - 1.0;
#else
	float longest = g_RenderVar0.x - 1.0;
#endif
	float before = StretchesBefore(piece, longest);
	float stretches = StretchesBefore(piece + 1.0, longest) - before;
	along = min(along, saturate((longest + 1.0 - grown - before) / stretches));
	float place = before + stretches * along;
	place = place < 1.0 ? place * grown : place - 1.0 + grown;
	left = saturate(longest - place);
#if TRAILSCROLLALPHA
	pictureLength = longest / g_RopeRepeats;
#else
	pictureLength = min(pictureLength * g_RopeRepeats / g_RopePieces + grown, longest) / g_RopeRepeats;
#endif
#else
	float place = piece + along;
	if (g_RopePieces > 0.0) {
		float last = pictureLength * g_RopeRepeats / g_RopePieces - 1.0;
		place = mix(StretchesBefore(piece, last), StretchesBefore(piece + 1.0, last), along) * g_RopePieces;
	}
#endif

	vec3 start = a_PositionVec4.xyz;
	vec3 end = a_TexCoordVec4.xyz;
	vec3 ahead = end - a_TexCoordVec4C1.xyz;
	vec3 aheadAtEnd = AFTER.xyz - start;
	float otherEnd = 1.0 - CORNER.y;
	float side = CORNER.x * 2.0 - 1.0;
	vec3 aside = Aside(mix(ahead, aheadAtEnd, along)) * side;
	vec3 otherAside = Aside(mix(ahead, aheadAtEnd, otherEnd)) * side;
	float halfWidth = mix(a_PositionVec4.w, AFTER.w, along);
#if TRAILFADESIZE
	halfWidth *= left;
#endif
	float reach = Reach(halfWidth, aside, otherAside, (end - start) * (otherEnd - along));
	PlaceCorner(mix(start, end, along) + aside * reach);
	v_TexCoord = vec2(0.5 + 0.5 * side * (halfWidth > 0.0 ? reach / halfWidth : 1.0),
	                  abs(pictureLength) > 0.0001 ? place / pictureLength : 0.0);
	v_Color = mix(a_Color, END_COLOR, along);
#if TRAILFADEALPHA
	v_Color.a *= left;
#endif
}

#endif
