// The lantern's panes: its colour at their rim, and nearly white before the flame.
#include "util/eye.h"

uniform vec3 g_Flame; // {"material":"flame","default":"1 0.6 0.25"}

varying vec3 v_Place;
varying vec3 v_Normal;

void main() {
	float facing = saturate(dot(normalize(v_Normal), TowardsEye(v_Place)));
	gl_FragColor = vec4(g_Flame * 1.2 + 0.5 * facing * facing * facing, 1.0);
}
