#pragma once

namespace zadaradud::shader {

// The stages that are drawn in place of those that can't be translated: flat dark red.
inline constexpr const char* kFallbackVertexSource = R"(uniform mat4 g_ModelViewProjectionMatrix;
attribute vec3 a_Position;
void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
}
)";

inline constexpr const char* kFallbackFragmentSource = R"(void main() {
	gl_FragColor = vec4(0.5, 0.0, 0.0, 1.0);
}
)";

}  // namespace zadaradud::shader
