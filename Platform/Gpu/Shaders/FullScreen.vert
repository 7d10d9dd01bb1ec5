#version 450
// One triangle that covers the whole target, drawn without any buffer.

layout(location = 0) out vec2 uv;  // (0, 0) is the target's top left

void main() {
  uv = vec2(gl_VertexIndex == 1 ? 2 : 0, gl_VertexIndex == 2 ? 2 : 0);
  gl_Position = vec4(uv.x * 2 - 1, 1 - uv.y * 2, 0, 1);
}
