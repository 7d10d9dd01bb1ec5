#pragma once

#include <cstdint>

#include "Scene/WPUniformInfo.h"

namespace zadaradud {

class Scene;
struct UniformDraw;

// Shaders keep an array of floats as one of vectors, so each band takes four floats.
void SendSound(const UniformDraw& draw);

// Of the bands that the shader reads.
std::uint64_t SoundStateHash(const Scene& scene, const WPUniformInfo& info);

}  // namespace zadaradud
