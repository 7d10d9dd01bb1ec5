#pragma once

#include <memory>
#include <string>

#include "Utils/Linalg.h"

namespace zadaradud {

class ParticleLayerImageSource;
class SceneNode;
class WPPuppetLayer;
struct ParseContext;
struct WPMdl;

// The pictures of an image layer whose node has its mesh, for particles to rise from. With a model, one for each of its
// meshes. A `normalised` layer has the size 1 x 1. The source follows the layer for as long as its node exists.
std::shared_ptr<ParticleLayerImageSource> MakeParticleImageSource(ParseContext& ctx,
                                                                  const std::shared_ptr<SceneNode>& node,
                                                                  const std::string& name, const Vector2d& size,
                                                                  const WPMdl* model, const WPPuppetLayer& puppet,
                                                                  bool normalised);

}  // namespace zadaradud
