// Grey pictures are stored as their brightness alone, or with their opacity beside it.
vec4 ColorOf(vec4 texel) {
#if TEX0FORMAT == 8
	return texel.rrrg;
#elif TEX0FORMAT == 9
	return vec4(texel.rrr, 1.0);
#else
	return texel;
#endif
}

// The colour and opacity at a place in g_Texture0. The shader declares that first, with the default that suits it.
vec4 Picture(vec2 place) {
	return ColorOf(texSample2D(g_Texture0, place));
}
