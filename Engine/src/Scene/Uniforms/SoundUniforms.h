#pragma once

namespace zadaradud {

struct UniformDraw;

// Shaders keep an array of floats as one of vectors, so each band takes four floats.
void SendSound(const UniformDraw& draw);

}  // namespace zadaradud
