// The render targets that a layer goes through on its way to the screen, and the cameras that draw it into them.
#pragma once

#include <cstdint>
#include <memory>

#include "Scene/SceneRenderTarget.h"
#include "Utils/Linalg.h"

namespace zadaradud {

namespace wpscene {
struct WPImageObject;
}
class Scene;
class SceneCamera;
class SceneNode;
struct ParseContext;

// The size is in pixels; the target's may come out smaller.
SceneRenderTarget LayerRenderTarget(const Scene& scene, const Vector2i& size, bool clampUvs, TextureFilter filter);
std::shared_ptr<SceneCamera> MakeLayerCamera();  // to be fitted to what it shows

// Nearest for a layer of hard pixels: its author or its texture says so.
TextureFilter LayerRenderTargetFilter(ParseContext& ctx, const wpscene::WPImageObject& object);

// Gives a layer the target from which other layers read its picture, and the camera that draws it there: the caller
// fits that to the layer.
SceneCamera& RegisterLayerComposite(ParseContext& ctx, std::int32_t layerId, SceneNode& node, const Vector2i& size,
                                    bool clampUvs, const std::shared_ptr<SceneNode>& cameraNode, TextureFilter filter);

}  // namespace zadaradud
