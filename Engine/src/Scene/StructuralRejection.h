#pragma once

#include <string>

namespace zadaradud {
class Scene;
}

// Why a scene cannot be drawn, as far as that can be said before its shaders are translated. An empty text means that
// nothing speaks against it. The parser asks in order to spare itself work, the renderer in order to refuse.
namespace zadaradud::metal {

std::string SceneMetalStructuralRejection(const Scene& scene);
std::string MetalVideoTextureRejection(const Scene& scene, const std::string& textureName);

}  // namespace zadaradud::metal
