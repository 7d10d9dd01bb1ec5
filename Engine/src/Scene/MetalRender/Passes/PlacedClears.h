#pragma once

#include <vector>

#include "Scene/MetalRender/Passes/ScenePassDescription.h"

namespace zadaradud {
class Scene;
}

// Work that no step of the render graph asks for, and that its order makes necessary.
namespace zadaradud::metal {

// A scene without layers still has a colour. False when it has no output.
bool AddClearOfEmptyScene(const Scene& scene, std::vector<ScenePassDescription>& passes);

// A layer may read the scene's picture before anything is drawn, and must not see the last frame's.
void ClearSceneBeforeAnEarlyRead(const Scene& scene, std::vector<ScenePassDescription>& passes);

// Marks the passes after which a target's mip levels are made anew: the last writer before each read, and the last one.
void PlaceMipmapGeneration(const Scene& scene, std::vector<ScenePassDescription>& passes);

}  // namespace zadaradud::metal
