// Uniforms that tell shaders where the eye is and how flat things turn to it.
#pragma once

namespace zadaradud {

struct UniformDraw;

void SendOrientation(const UniformDraw& draw);  // the axes of a particle's picture
void SendEye(const UniformDraw& draw);          // only where a perspective camera looks

}  // namespace zadaradud
