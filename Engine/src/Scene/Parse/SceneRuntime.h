// Connects a scene with its runtime context: before the layers are built, and after.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string_view>

#include "Scene/Parse/Layers/ScriptSources.h"

namespace zadaradud {

class Scene;
struct ParseContext;
struct SceneParseRequest;

// Makes the runtime context, unless the request has no user properties.
void StartRuntime(Scene& scene, const SceneParseRequest& request);

// Whether a texture's variant applies: a user property has the value, or any that isn't off when none is given.
bool TextureVariantCondition(const Scene& scene, std::string_view property, std::string_view value);

// Gives the runtime context the order of the layers and, when scripts ask for it, how they stood in the document.
void HandOverLayers(ParseContext& ctx, const ScriptSources& scripts);

// Starts the scripts of all settings, once the scene stands.
void StartSceneScripts(const ParseContext& ctx, const nlohmann::json& general);

}  // namespace zadaradud
