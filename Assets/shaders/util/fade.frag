// Covers the picture with one colour.
uniform vec3 color;
uniform float g_Alpha;

void main() {
	gl_FragColor = vec4(color, g_Alpha);
}
