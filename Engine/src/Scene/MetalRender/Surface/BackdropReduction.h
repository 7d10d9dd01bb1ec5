#pragma once

#include <cstdint>
#include <vector>

namespace zadaradud {

// One step on the way from the scene's picture to the small one that is blurred for the backdrop.
struct BackdropReductionStep {
  std::uint32_t width = 0, height = 0;  // of the image that it makes
  bool eighth = false;                  // the first step of a large picture, which 8 bits a channel are enough for
  std::uint32_t tapsX = 1, tapsY = 1;   // samples per pixel
  bool operator==(const BackdropReductionStep&) const = default;
};

// The last image is 128 pixels long on its longer side.
std::vector<BackdropReductionStep> PlanBackdropReduction(std::uint32_t width, std::uint32_t height);

}  // namespace zadaradud
