#pragma once

namespace zadaradud {

class Scene;

// In every frame, after UpdateSceneShadows: gives each glow the values that its shaders read, and shows either the
// front of its volume or, while the eye is inside, the draw over the whole screen. Matrices are worked out only when
// the light or the camera moved. Allocates nothing.
void UpdateSceneVolumetrics(Scene& scene);

}  // namespace zadaradud
