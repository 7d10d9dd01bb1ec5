#version 450
// The corners of a picture, in clip space, with their texture coordinates.

layout(set = 0, binding = 0) uniform Corners { vec4 corners[4]; };
layout(location = 0) out vec2 uv;

void main() {
  uv = corners[gl_VertexIndex].zw;
  gl_Position = vec4(corners[gl_VertexIndex].xy, 0, 1);
}
