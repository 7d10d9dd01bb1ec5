#version 450
// A small quad wherever the uniforms put it.

layout(set = 0, binding = 0) uniform Placement { vec4 box; };  // left, top, width and height in clip space
layout(location = 0) in vec2 corner;
layout(location = 0) out vec2 uv;

void main() {
  uv = corner;
  gl_Position = vec4(box.xy + corner * box.zw, 0, 1);
}
