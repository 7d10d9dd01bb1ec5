// Ties the settings that place a layer (origin, scale, angles) to its node. Called while the scene is parsed.
#pragma once

#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string_view>

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;
struct NodeVec3Animation;

// Binds each of the three that a user property, a script or keyframes can change; the node keeps the others as they
// are. Keyframes count only with readTimelines, and never beside a property or a script.
void RegisterNodeTransformSettings(SceneRuntimeContext& context, SceneNode* node, std::string_view name,
                                   const nlohmann::json& origin, const nlohmann::json& scale,
                                   const nlohmann::json& angles, bool readTimelines);

// The keyframes of any setting of three components, with a clock of their own; null without any.
std::shared_ptr<NodeVec3Animation> ResolveVec3Animation(SceneRuntimeContext& context, std::string_view name,
                                                        const nlohmann::json& setting);

}  // namespace zadaradud
