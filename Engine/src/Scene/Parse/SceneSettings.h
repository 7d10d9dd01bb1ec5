// The general settings of a scene's document, carried to where they are used in every frame. Settings that follow a
// user property or a script stay live.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>

#include "Scene/SceneShadowState.h"
#include "Shader/ShaderValue.h"

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
class Scene;
class SceneNode;
struct ParseContext;

// Clear colour, lights, fog, order of drawing, camera shake and parallax. After the runtime context has registered the
// settings.
void ApplySceneSettings(ParseContext& ctx, const wpscene::WPSceneGeneral& general);

// How many lights of each kind the shaders are compiled for. Without shadows, lights with a cookie keep it.
SceneLightConfig ParseSceneLightConfig(const nlohmann::json& config, bool shadows);

// The border around the picture takes the wallpaper's own colour, the user property "schemecolor".
void FollowSchemeBorderColor(Scene& scene);

// Hands the materials below a node, and those of effects and post-processing, to the uniforms that have one value for
// the whole scene.
void AddLiveSceneUniformMaterials(Scene& scene, const SceneNode& start);
// The same from the root.
void AddLiveSceneUniformMaterials(Scene& scene);

}  // namespace zadaradud
