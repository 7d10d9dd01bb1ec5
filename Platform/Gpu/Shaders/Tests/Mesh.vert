#version 450
// Vertices from two arrays, moved and coloured by uniforms.

layout(location = 0) in vec3 position;
layout(location = 1) in vec4 tint;
layout(set = 0, binding = 0) uniform Placement { vec4 offset; };
layout(location = 0) out vec4 colour;

void main() {
  colour = tint;
  gl_Position = vec4(position + offset.xyz, 1);
}
