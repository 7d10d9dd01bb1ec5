// Turns the entries of a particle file into what runs in Scene/Particle/. Everything is looked up here, once. Nothing
// fails: a missing or unusable key has its default, and an entry of an unknown name does nothing and is logged once.
#pragma once

#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <vector>

#include "Scene/Particle/Emitters/ParticleEmittOp.h"
#include "Scene/Particle/ParticleInfo.h"
#include "Scene/Particle/ParticleLayerLinks.h"
#include "Scene/Particle/Values/AudioGate.h"
#include "Scene/Particle/Values/OverrideTint.h"

namespace zadaradud {

namespace wpscene {
struct Emitter;
}

// What the entries of one file are read against.
struct ParticleParseContext {
  SharedParticleOverride instanceOverride;  // may be null
  ParticleColorDefinition colorDefinition;
  // Which of the layer's changes the file accepts.
  bool applySpeed = true, applySize = true, applyColor = true, applyLifetime = true, applyCount = true;
  bool orthographicSized = true;  // lengths are pixels, and defaults large
  bool legacyVersion = true;
  ParticleAudioSource audioSource;    // may be empty
  std::function<void()> audioDemand;  // called for an entry that listens; may be empty
  std::shared_ptr<ParticleLayerLinks> layerLinks = std::make_shared<ParticleLayerLinks>();  // entries add theirs
};

struct WPParticleParser {
  static ParticleEmittOp genParticleEmittOp(const wpscene::Emitter& emitter, bool keepSpawnOrder,
                                            const ParticleParseContext& context);
  static ParticleInitOp genParticleInitOp(const nlohmann::json& entry, const ParticleParseContext& context);
  static ParticleInitOp genOverrideInitOp(const ParticleParseContext& context);
  static ParticleOperatorOp genParticleOperatorOp(const nlohmann::json& entry, const ParticleParseContext& context);

  // The last colour initializer decides, or without one the last "colorchange".
  static ParticleColorDefinition analyzeColorSources(const std::vector<nlohmann::json>& initializers,
                                                     const std::vector<nlohmann::json>& operators);
};

}  // namespace zadaradud
