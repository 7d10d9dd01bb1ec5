#pragma once

namespace zadaradud {

struct UniformDraw;

void SendPuppet(const UniformDraw& draw);    // the bones and shapes that a puppet's mesh is bent by
void SendBlendMap(const UniformDraw& draw);  // the weights of the textures that a puppet blends

}  // namespace zadaradud
