#pragma once

#include <string>

#include "Scene/MetalRender/ScenePassDescription.h"

namespace zadaradud {
class Scene;
}
namespace zadaradud::rg {
class RenderGraph;
}

// Why a scene cannot be drawn, in words for the person who chose it. An empty text means that it can.
namespace zadaradud::metal {

std::string SceneMetalStructuralRejection(const Scene& scene);
std::string MetalVideoTextureRejection(const Scene& scene, const std::string& textureName);
std::string MetalGraphRejection(const Scene& scene, const rg::RenderGraph& graph);

}  // namespace zadaradud::metal
