// What image layers and model layers alike do with the skeleton of their model.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <vector>

#include "Scene/LineOfSight.h"
#include "Scene/Parse/ParseContext.h"

namespace zadaradud {

struct WPMdl;

// Gives the layer its play of the model's puppet, which the runtime context poses from then on. User properties and
// scripts drive what the animation layers, as they are `written`, leave to them. Nothing for a model without a puppet.
void StartPuppet(ParseContext& ctx, ParsedLayer& layer, const WPMdl& model, WPPuppetLayer::CompositionKind kind,
                 const std::vector<WPPuppetLayer::AnimationLayer>& animationLayers,
                 const std::vector<nlohmann::json>& written);

// The hit boxes of the bones, or else one box around all vertices.
std::vector<ParseContext::ParticleLinkTarget::Box> ModelCollisionBoxes(const WPMdl& model);
// Around all its vertices. Nothing for a model that has none, or not all of them in the world.
std::optional<Box> ModelBounds(const WPMdl& model);

// Lets particles collide with the layer, if it has an id to be named by.
void OfferToParticles(ParseContext& ctx, const ParsedLayer& layer, const WPMdl& model);

}  // namespace zadaradud
