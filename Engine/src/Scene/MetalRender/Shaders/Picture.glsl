// For fragment shaders that follow Present.vert and turn one picture into another.

layout(location = 0) in vec2 uv;
layout(set = 1, binding = 32) uniform texture2D picture;
layout(set = 1, binding = 160) uniform sampler how;
layout(location = 0) out vec4 result;

vec4 pictureAt(vec2 place) { return texture(sampler2D(picture, how), place); }
