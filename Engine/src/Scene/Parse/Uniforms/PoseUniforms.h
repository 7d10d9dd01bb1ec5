#pragma once

#include <span>

#include "Scene/Parse/Uniforms/UniformDraw.h"

namespace zadaradud {

// The bones and shapes that a puppet's mesh is bent by, and the weights of the textures that it blends.
void SendPose(const UniformDraw& draw, std::span<const float> channelWeights);

}  // namespace zadaradud
