// Where a point that the matrices have placed lies in a picture that was drawn with them.
vec2 PlaceInPicture(vec3 screen) {
	return saturate(screen.xy / screen.z * vec2(0.5, -0.5) + 0.5);
}

// Blending over nothing leaves colours times their opacity. These are the colours.
vec4 Unweighed(vec4 color) {
	return vec4(color.rgb / max(color.a, 0.0001), color.a);
}
