// Keeps a place within its frame of a sprite sheet, which goes from one corner to the opposite one. At the edges the
// sampler would mix in the frame beside it: within half a texel, and in more of them the further away the next pixel's
// place is.
vec2 PlaceInFrame(vec2 place, vec2 toNextPixel, vec4 frame, vec2 sheetSize) {
	vec2 start = min(frame.xy, frame.zw);
	vec2 end = max(frame.xy, frame.zw);
	vec2 halfTexel = 0.5 / max(sheetSize, vec2(1.0, 1.0));
	vec2 margin = min(max(halfTexel, toNextPixel - halfTexel), 0.5 * (end - start));
	return clamp(place, start + margin, end - margin);
}
