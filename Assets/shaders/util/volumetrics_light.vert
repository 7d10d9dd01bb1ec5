// The pixels that may see a light's glow: the near side of its volume, or all of them while the eye is inside.
attribute vec3 a_Position;

#if FULLSCREEN == 0
uniform mat4 g_ViewProjectionMatrix;
uniform mat4 g_AltViewProjectionMatrix; // from the volume to the world
#endif

varying vec3 v_Screen;

void main() {
#if FULLSCREEN
	v_Screen = vec3(a_Position.xy, 1.0);
#else
	v_Screen = mul(mul(vec4(a_Position, 1.0), g_AltViewProjectionMatrix), g_ViewProjectionMatrix).xyw;
#endif
	// Without a depth of its own, the near plane cuts no holes into it.
	gl_Position = vec4(v_Screen.xy, 0.5 * v_Screen.z, v_Screen.z);
}
