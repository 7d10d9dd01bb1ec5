#pragma once

#include <cstdint>

namespace zadaradud {

// How much a scene may cost, as the host asks for it.
struct SceneQuality {
  std::uint32_t msaa = 0;         // samples: 0, 2, 4 or 8
  std::uint32_t shadows = 2;      // 0 off, to 4
  std::uint32_t volumetrics = 2;  // 0 off, to 4
  bool reflection = true;
  std::uint32_t postProcessing = 2;  // 0 no bloom, 2, 4 bloom in high dynamic range, 5 output as well

  friend bool operator==(const SceneQuality&, const SceneQuality&) = default;
};

}  // namespace zadaradud
