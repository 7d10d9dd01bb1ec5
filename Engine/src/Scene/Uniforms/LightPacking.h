// The scene's lights as shaders read them: as arrays by kind, and as the four lights that older shaders know.
#pragma once

#include <array>
#include <cstddef>
#include <string_view>
#include <vector>

#include "Scene/Lighting/PackSceneLights.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class Scene;
struct UniformDraw;

// Packs at most once in a frame while the view does not turn and compositions keep to their places, and anew at every
// call between frames.
class LightPacking {
 public:
  // Four floats a light, for as many lights as the shaders are compiled for.
  struct Array {
    std::string_view name;
    std::vector<float> values;
  };
  static constexpr std::size_t kArrays = 11;

  // Four floats a light. The third array has room for three: the fourth light's colour lies in the others' last floats.
  struct FourLights {
    std::array<float, 16> positions{};
    std::array<float, 16> colourRadius{};
    std::array<float, 12> premultiplied{};
  };

  void BeginDraw() { drawing_ = true, arraysValid_ = fourLightsValid_ = false; }
  void EndDraw() { drawing_ = false; }

  // For what is drawn so far from where it is lit.
  const std::array<Array, kArrays>& Arrays(const Scene& scene, const Vector3d& aside);
  const FourLights& Four(const Scene& scene, const Vector3d& aside);

 private:
  std::array<Array, kArrays> arrays_{};
  FourLights fourLights_;
  std::vector<PackedSceneLight> packed_;  // kept, so that frames allocate nothing
  Vector3d direction_{0, 0, -1};          // that the arrays were packed for
  Vector3d arraysAside_, fourLightsAside_;
  bool drawing_ = false, arraysValid_ = false, fourLightsValid_ = false;
};

// With the shadows' places in their atlas.
void SendLights(const UniformDraw& draw);

}  // namespace zadaradud
