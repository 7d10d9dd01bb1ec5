// The half of building particles that can fail: materials, programs and the size of meshes. It adds no node to the
// scene.
#pragma once

#include <cstdint>
#include <vector>

#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/wpscene/Particle.h"
#include "Scene/Particle/Vertices/ParticleMesh.h"

namespace zadaradud {

struct ParseContext;

struct ParticleRendererBuild {
  const wpscene::ParticleRender* render = nullptr;
  wpscene::WPMaterial material;  // the file's, with the renderer's combos
  SceneMaterial sceneMaterial;
  LoadedMaterial loaded;
  ParticleLayout layout;
  std::uint64_t mostQuads = 0;
};

// One file of an object's tree. It points into the object's record.
struct ParticleSystemBuild {
  const wpscene::Particle* particle = nullptr;
  const wpscene::ParticleChild* child = nullptr;  // null at the top
  std::uint32_t maxCount = 0;
  std::vector<ParticleRendererBuild> renderers;
  std::vector<ParticleSystemBuild> children;  // without those that failed
};

// `multiplier` is how many instances of the file there can be. False, with a line in the log, when it can't be drawn;
// `skipped` tells a file that has no room for a particle, which is no error.
bool PrepareParticleSystem(ParseContext& ctx, const wpscene::Particle& file, const wpscene::ParticleChild* child,
                           std::uint64_t multiplier, ParticleSystemBuild& build, bool& skipped);

}  // namespace zadaradud
