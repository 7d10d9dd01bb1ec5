#pragma once

#include <string>

#include "Scene/SceneBackendSelection.h"

namespace zadaradud {
class Scene;
}
namespace zadaradud::rg {
class RenderGraph;
}

// Why a scene cannot be drawn, in words for the person who chose it. An empty text means that it can.
// These only read the scene; whoever owns it at the moment may ask, on any thread.
namespace zadaradud::metal {

// The whole answer for a scene whose shaders are translated; leaves `decided` to the caller.
SceneBackendSelection EvaluateMetalSupport(const Scene& scene);
SceneBackendSelection NativeRefusal(std::string reason);

std::string MetalGraphRejection(const Scene& scene, const rg::RenderGraph& graph);

}  // namespace zadaradud::metal
