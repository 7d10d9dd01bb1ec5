// Changes of the scene's render targets that can be taken back, for steps of post-processing that fail half-way.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/SceneRenderTarget.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class Scene;
struct ParseContext;

using UndoList = std::vector<std::function<void()>>;
using PreviousTargets = StringMap<std::optional<SceneRenderTarget>>;  // nothing for a name that was new

// Adds or replaces a render target. The first change of a name is noted in `previous`, unless that is null.
SceneRenderTarget& PutSceneRenderTarget(Scene& scene, UndoList& undo, const std::string& name, SceneRenderTarget target,
                                        PreviousTargets* previous = nullptr);
void RunUndo(UndoList& undo);  // the newest change first
void RestoreSceneRenderTarget(Scene& scene, std::string_view name, const std::optional<SceneRenderTarget>& previous);

// Gives the scene's output a depth buffer when models or the main camera need one.
void ApplyDefaultDepthTarget(ParseContext& ctx);

}  // namespace zadaradud
