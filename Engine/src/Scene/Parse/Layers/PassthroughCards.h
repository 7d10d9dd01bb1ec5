// Quads that show the scene's picture behind them with a shader of the wallpaper's own, or with "passthrough": the
// texture coordinates of such a card are the places of its corners on the canvas, so they follow its node. Our own
// compositions need none: their shader finds the place by itself (Scene/BehindTarget.h), also within another
// composition.
#pragma once

#include "Utils/Linalg.h"

namespace zadaradud {

class Scene;
class SceneMesh;
struct ParseContext;
struct PassthroughCardShape;

// Writes the corners for a place in the world. Leaves a mesh alone that is no quad.
void LayOutPassthroughCard(SceneMesh& mesh, const PassthroughCardShape& shape, const Matrix4d& world,
                           const Scene& scene);

// Lays out the cards that the builders queued, once their layers hang in the tree. The runtime context goes on with it.
void LayOutPassthroughCards(ParseContext& ctx);

}  // namespace zadaradud
