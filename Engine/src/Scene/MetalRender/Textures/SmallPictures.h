// Pictures that are seen at less than half the size at which they are stored. Read as they are, they lose fine lines,
// and flicker when they move: smaller levels keep both away. What shaders read for other ends keeps to the largest
// level.
#pragma once

#include <cstddef>

namespace zadaradud {
class Scene;
}
namespace zadaradud::rg {
class RenderGraph;
}

namespace zadaradud::metal {

struct ScenePassDescription;

// Whether the draw shows what is in that slot: an image layer or particles their picture, or a layer with effects what
// they made of it.
bool ShowsTexture(const Scene& scene, const ScenePassDescription& pass, std::size_t slot);

// Gives smaller levels to what layers' effects end with, where it is shown that small now. With every compilation, once
// all targets have their sizes.
void GiveLevelsToSmallPictures(Scene& scene, const rg::RenderGraph& graph);

}  // namespace zadaradud::metal
