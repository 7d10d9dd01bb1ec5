// The half of building particles that can't fail: sub-systems, their nodes and what ties them to the scene.
#pragma once

#include <cstdint>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <set>
#include <string>

#include "Scene/Parse/Particles/PrepareParticleSystem.h"
#include "Scene/Particle/ParticleSubSystem.h"

namespace zadaradud {

// What all files of one object share.
struct ParticleCommit {
  ParseContext& context;
  const nlohmann::json& objectJson;
  std::string layerName;
  SharedParticleOverride instanceOverride;
  Vector2f parallaxDepth;
  std::shared_ptr<ParticleBudget> budget = std::make_shared<ParticleBudget>();
  std::set<std::uint32_t> reportedAudioModes;
};

// Takes the materials out of `build`. Links and prewarming are queued in the context.
std::unique_ptr<ParticleSubSystem> CommitParticleSystem(ParticleCommit& commit, ParticleSystemBuild& build,
                                                        const std::shared_ptr<SceneNode>& node);

// Gives the sub-system of `build` its renderers: the first on `node`, each further one on a new node below it.
void AttachParticleRenderers(const ParticleCommit& commit, ParticleSystemBuild& build,
                             const std::shared_ptr<SceneNode>& node, ParticleSubSystem& system);

// The first rope trail among a file's renderers decides for all.
ParticleTrailConfig TrailOf(const ParticleSystemBuild& build);

}  // namespace zadaradud
