// Maths that cameras and particles share.
#pragma once

#include <array>
#include <cstdint>

namespace zadaradud::algorism {

// How far a perspective camera stands from what fills its view: `fov` in degrees is the angle across `size`.
double CalculatePersperctiveDistance(double fov, double size);

// Improved Perlin noise: smooth, within about -1 to 1, 0 at whole numbers, repeating every 256.
double PerlinNoise(double x, double y, double z);

// The shuffled bytes that choose the noise's gradients.
extern const std::array<std::uint8_t, 256> kPermutation;

}  // namespace zadaradud::algorism
