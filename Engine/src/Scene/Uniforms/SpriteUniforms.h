#pragma once

#include "Scene/IShaderValueUpdater.h"

namespace zadaradud {

class Scene;

// Moves the draw's sprite sheets on, carries out what scripts ask of them, and tells shaders where the frames lie.
void UpdateSprites(const Scene& scene, SceneNode& node, IShaderValueUpdater::Sprites& sprites,
                   const IShaderValueUpdater::SetUniform& set);

}  // namespace zadaradud
