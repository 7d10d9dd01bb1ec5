#pragma once

#include <cstddef>

#include "Utils/Linalg.h"

namespace zadaradud {

class Scene;
class SceneNode;

// How far a layer lies along the view of the scene's main camera: translucent layers are drawn from the farthest to the
// nearest. For one moment; made anew whenever the layers are sorted.
class LayerDepth {
 public:
  explicit LayerDepth(const Scene& scene);

  const Vector3f& direction() const { return direction_; }
  // Minus infinity for a layer that is drawn after all others.
  float of(const SceneNode& layer) const;

 private:
  Vector3f sortingPoint(const SceneNode& layer) const;  // in the world

  const Scene& scene_;
  Vector3f direction_;
};

// The layer's place among all layers, or the fallback for one that the scene's runtime does not know.
std::size_t LayerPlace(const Scene& scene, const SceneNode& layer, std::size_t fallback);

}  // namespace zadaradud
