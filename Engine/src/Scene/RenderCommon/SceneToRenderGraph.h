// From a scene to the passes that draw it.
#pragma once

#include <memory>

#include "Scene/RenderGraph/RenderGraph.h"

namespace zadaradud {

class Scene;

// Builds the render graph of the scene as it stands: what is visible, which effects are on, who reads whose picture.
// Called on the render thread whenever the scene's layers changed. Null when the scene's volumetric light gave up.
// The scene gets the render targets that the passes need and does not have yet.
std::unique_ptr<rg::RenderGraph> sceneToRenderGraph(Scene& scene);

// Whether passes of different layers may be drawn together when they share a target. On unless the environment says
// ZORVANE_SCENE_PASS_MERGE=0. The second returns what held before.
bool ScenePassMergeEnabled();
bool SetScenePassMergeForTests(bool on);

}  // namespace zadaradud
