void main() {
	gl_FragColor = CAST4(1.0);
}
