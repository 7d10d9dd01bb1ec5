// What a particle file says about its control points, in their list and by using them.
#pragma once

#include <cstddef>

#include "Scene/Particle/ParticleControlpoint.h"

namespace zadaradud {

namespace wpscene {
struct Particle;
}

// Those that a remap writes are locked against everything else.
ParticleControlpoints ReadControlpoints(const wpscene::Particle& file);

// One more than the highest number that the file uses; "vortex_v2" doesn't count.
std::size_t ParticleControlpointCount(const wpscene::Particle& file);

}  // namespace zadaradud
