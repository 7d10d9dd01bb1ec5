// When a layer takes other room, the targets that have its size follow, and the cameras that draw it there.
#pragma once

#include <string_view>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneCamera;
class SceneNode;
class SceneRuntimeContext;
struct SceneRenderTarget;

// Lets the camera see exactly so much.
void FitCamera(SceneCamera& camera, const Vector2f& size);

// Gives the target that many pixels. One that follows the screen stays as it is.
void FitTarget(SceneRuntimeContext& context, SceneRenderTarget& target, const Vector2i& pixels);

// The target from which other layers read the layer's picture. Gives its camera; null for a layer without one.
SceneCamera* FitComposite(SceneRuntimeContext& context, const SceneNode& node, const Vector2f& size,
                          const Vector2i& pixels);

// All of an image layer whose mesh was made larger by the factor, to this size. The effects of a picture go on working
// on what it was, and are stretched with it; those of a layer that shows what lies behind it get more to work on.
void FitImageLayer(SceneRuntimeContext& context, std::string_view layer, const SceneNode& node, const Vector2f& size,
                   const Vector2f& factor);

}  // namespace zadaradud
