#pragma once

#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

class SceneRuntimeContext;

// Gives `value` what a driven setting holds now, and remembers its user property as one whose change takes a new load
// of the scene. What isn't driven leaves `value` alone.
void ResolveLoadOnlySceneSetting(SceneRuntimeContext& context, const nlohmann::json& setting, bool& value);
void ResolveLoadOnlySceneSetting(SceneRuntimeContext& context, const nlohmann::json& setting, float& value);

}  // namespace zadaradud
