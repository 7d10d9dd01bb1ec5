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

struct ParseContext;
struct SceneMaterial;

// A pass over the whole picture with a material of "/assets/materials/util/", as bloom and the other steps of
// post-processing are made of. Nothing when the material doesn't load; the log says so.
std::optional<ScenePostProcessPass> BuildBloomPass(ParseContext& ctx, const std::string& material,
                                                   const std::vector<std::string>& inputs, const std::string& output,
                                                   float texelStep,
                                                   const std::vector<std::pair<std::string, ShaderValue>>& constants,
                                                   std::shared_ptr<SceneMaterial>* made = nullptr,
                                                   const std::map<std::string, int>& combos = {},
                                                   UndoList* undo = nullptr);

}  // namespace zadaradud
