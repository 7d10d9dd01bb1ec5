#pragma once

#include <nlohmann/json.hpp>
#include <vector>

#include "Scene/Puppet/WPPuppetLayer.h"

namespace zadaradud::wpscene {

// Appends the animation layers that an object lists for its puppet, and each of them as written.
void ParsePuppetAnimationLayers(const nlohmann::json& list, std::vector<WPPuppetLayer::AnimationLayer>& layers,
                                std::vector<nlohmann::json>& written);

}  // namespace zadaradud::wpscene
