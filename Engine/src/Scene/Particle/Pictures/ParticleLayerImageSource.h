#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <span>
#include <vector>

#include "Scene/Image.h"
#include "Utils/Linalg.h"

namespace zadaradud {

struct ParticleImageVertex {
  Vector3f position;  // in the layer's space
  Vector2f uv;
  std::array<std::int32_t, 4> bones{};
  std::array<float, 4> weights{};
};

// One picture of a layer.
struct ParticleImageSurface {
  using Triangle = std::array<ParticleImageVertex, 3>;

  std::shared_ptr<const Image> image;
  std::shared_ptr<const Image> mask;  // its red scales the alpha; may be null
  std::vector<Triangle> triangles;    // of a puppet: where the picture lies on the layer
  bool playsSheet = false;            // only one frame of the picture is seen at a time: sparks rise from the first
  Vector2i sampledSize;               // at the last rebuild
  bool fixedSize = false;             // `size` holds, and every texel is a sample of its own, unfiltered
  Vector2i size;                      // otherwise the layer's, which a plain colour of one pixel fills
};

// A point that particles can rise from.
struct ParticleImageSample {
  float u = 0, v = 0;  // the middle of its cell
  std::array<std::uint8_t, 3> colour{};
  std::int32_t surface = 0;
  std::int32_t triangle = -1;
  std::int32_t bone = -1;  // the one that moves it most
  // Whole pixels from the picture's middle, y downwards; on a triangle, the weights of its second and third corner.
  Vector2f point;
};

// The visible pixels of an image, puppet or text layer, for "layerimage" emitters. The layer's builder fills the
// surfaces and the hooks; the emitters share the source and use it on the thread that steps the particles.
class ParticleLayerImageSource {
 public:
  using Hook = std::function<void(ParticleLayerImageSource&)>;

  // Before every emission: follows the layer, and samples anew when a surface has another size or, with
  // `periodicRefresh`, when the samples are more than a second old.
  void Prepare(double time, bool periodicRefresh);
  // One sample for each cell of 4 x 4 pixels that is at least half opaque; at most 960 x 540 for a surface.
  void Rebuild();
  // In the layer's space, before `transform`.
  Vector3d LocalPosition(const ParticleImageSample& sample, const Vector3d& offset) const;

  std::vector<ParticleImageSurface> surfaces;
  std::vector<ParticleImageSample> samples;
  // First in every Prepare: sets `enabled`, `transform`, `drawnAside`, `size`, `centre` and pictures that change.
  Hook update;
  Hook beforeRebuild, afterRebuild;
  std::function<std::span<const Matrix4f>()> boneTransforms;
  Matrix4d transform = Matrix4d::Identity();          // layer to world
  Matrix4d previousTransform = Matrix4d::Identity();  // at the time before the last
  Vector3d drawnAside;                                // how far from there the layer is seen
  Vector2d size{1, 1};
  Vector2d centre;
  bool enabled = false;  // the layer exists
  bool previousValid = false;
  bool built = false;
  double lastPrepareTime = std::numeric_limits<double>::quiet_NaN();
  double lastRebuildTime = 0;
};

}  // namespace zadaradud
