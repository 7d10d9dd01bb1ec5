// What a frame may show of its sprite sheet, from one corner to the opposite one: half a texel further out the sampler
// would mix in the frame beside it.
vec4 InnerFrame(vec2 corner, vec2 opposite, vec2 sheetSize) {
	return vec4(min(corner, opposite) + 0.5 / sheetSize, max(corner, opposite) - 0.5 / sheetSize);
}
