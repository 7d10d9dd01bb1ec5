// The keyframes of a material's constants. Constants may follow one another, and share a clock then.
#pragma once

#include <array>
#include <cstddef>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <unordered_map>

#include "Runtime/Settings/ScalarAnimation.h"
#include "Scene/Parse/wpscene/WPMaterial.h"

namespace zadaradud {

// The constant as a setting, for the resolvers of live values.
nlohmann::json MaterialConstantSettingJson(const wpscene::WPConstantShaderValue& value);

struct MaterialConstantAnimationSource {
  std::array<ScalarAnimation, 4> animations;  // one per component; one that stands still has no keyframes
  std::size_t componentCount = 0;
  std::size_t firstAnimated = 4;
  double lastFrame = 0;   // of the longest curve
  std::string parentKey;  // the constant that it follows; empty for none
};

using ConstantAnimationSources = std::unordered_map<std::string, MaterialConstantAnimationSource>;

// The constants that have keyframes, by name.
ConstantAnimationSources CollectMaterialConstantAnimations(const wpscene::WPMaterial& material);

// The constants that share a clock: those that follow the same one, directly or through others.
struct ConstantClockGroup {
  std::string key;            // whom they follow in the end
  bool cannotFollow = false;  // that is none of the constants, or they follow one another in a circle
};

// The group of a constant that is among the sources. `groups` keeps what was found, for the next calls.
ConstantClockGroup GroupOfConstantTimeline(const std::string& name, const ConstantAnimationSources& sources,
                                           std::unordered_map<std::string, ConstantClockGroup>& groups);

}  // namespace zadaradud
