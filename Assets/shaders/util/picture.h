// The colour and opacity at a place in g_Texture0. The shader declares that first, with the default that suits it.
vec4 Picture(vec2 place) {
	vec4 color = texSample2D(g_Texture0, place);
	// Grey pictures are stored as their brightness alone, or with their opacity beside it.
#if TEX0FORMAT == 8
	color = color.rrrg;
#elif TEX0FORMAT == 9
	color = vec4(color.rrr, 1.0);
#endif
	return color;
}
