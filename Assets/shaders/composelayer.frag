#include "util/behind.h"

uniform sampler2D g_Texture0; // {"hidden":true}

varying vec3 v_Screen;

void main() {
	gl_FragColor = Unweighed(texSample2D(g_Texture0, PlaceInPicture(v_Screen)));
}
