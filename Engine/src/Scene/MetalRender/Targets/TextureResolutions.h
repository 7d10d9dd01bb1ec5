#pragma once

namespace zadaradud {
class Scene;
}

namespace zadaradud::render {

// Tells materials the sizes of the targets that they sample, once those are known.
void RefreshScreenBoundTextureResolutions(Scene& scene);

}  // namespace zadaradud::render
