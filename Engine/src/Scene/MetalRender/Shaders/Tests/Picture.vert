#version 450

layout(set = 0, binding = 0) uniform GlobalUniforms {
  mat4 g_ModelViewProjectionMatrix;
  vec4 g_Color4;
};
layout(location = 0) in vec3 a_Position;
layout(location = 1) in vec2 a_TexCoord;
layout(location = 0) out vec2 uv;

void main() {
  uv = a_TexCoord;
  gl_Position = g_ModelViewProjectionMatrix * vec4(a_Position, 1);
}
