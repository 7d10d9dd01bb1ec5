// The picture of a sprite or a rope, at a place in its texture.
uniform sampler2D g_Texture0; // {"hidden":true,"default":"util/white"}

vec4 ParticlePicture(vec2 place) {
	vec4 color = texSample2D(g_Texture0, place);
	// Grey pictures are stored as their brightness alone, or with their opacity beside it.
#if TEX0FORMAT == 8
	color = color.rrrg;
#elif TEX0FORMAT == 9
	color = vec4(color.rrr, 1.0);
#endif
	return color;
}
