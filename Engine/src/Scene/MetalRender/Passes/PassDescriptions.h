#pragma once

#include <string>
#include <vector>

#include "Scene/MetalRender/Passes/ScenePassDescription.h"

namespace zadaradud {
class Scene;
}
namespace zadaradud::rg {
class RenderGraph;
}

namespace zadaradud::metal {

// Flattens a render graph into the passes that the renderer runs. The sizes of the scene's targets are known by then;
// a copy into a target that the scene does not know declares it there. False, with a text for a person, when a step
// cannot be drawn; the list is then not to be used.
bool BuildScenePassDescriptions(Scene& scene, const rg::RenderGraph& graph, std::vector<ScenePassDescription>& passes,
                                std::string& error);

}  // namespace zadaradud::metal
