// Bloom, and the full-screen passes that it and other steps of post-processing are made of.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "Scene/Parse/PostProcessing/SceneTargetChanges.h"
#include "Scene/ScenePostProcess.h"
#include "Shader/ShaderValue.h"

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
struct BloomBindings;
struct ParseContext;
struct SceneMaterial;

// Lets the settings of bloom follow user properties and scripts. Null for a scene without a runtime context.
std::shared_ptr<BloomBindings> BindBloomSettings(ParseContext& ctx, const wpscene::WPSceneGeneral& general);

// Appends the bloom to the scene's post-processing; in high dynamic range also what brings the picture to the output
// without bloom. False when there is nothing to add or it can't be made. What it throws leaves the scene as it was.
bool BuildBloom(ParseContext& ctx, const wpscene::WPSceneGeneral& general, bool wanted,
                const std::shared_ptr<BloomBindings>& bindings);

// A pass with a material of "/assets/materials/util/". Nothing when it doesn't load; the log says so.
std::optional<ScenePostProcessPass> BuildBloomPass(ParseContext& ctx, const std::string& material,
                                                   const std::vector<std::string>& inputs, const std::string& output,
                                                   float texelStep,
                                                   const std::vector<std::pair<std::string, ShaderValue>>& constants,
                                                   std::shared_ptr<SceneMaterial>* made = nullptr,
                                                   const std::map<std::string, int>& combos = {},
                                                   UndoList* undo = nullptr);

}  // namespace zadaradud
