// The camera that sees the scene mirrored in the plane y = 0. Its picture stands on its head, which keeps the winding
// of triangles; nothing is cut off at the plane. Both run on the render thread.
#pragma once

#include <string_view>

namespace zadaradud {

class Scene;

inline constexpr std::string_view kReflectionCamera = "__reflection";

// Before a render graph is built. The camera is made when first needed, and stays.
void PrepareSceneReflection(Scene& scene, bool requested);

// In every frame: follows the main camera.
void UpdateSceneReflection(Scene& scene);

}  // namespace zadaradud
