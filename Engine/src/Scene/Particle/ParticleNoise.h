#pragma once

#include <cstdint>
#include <span>

namespace zadaradud {

// Smooth noise within about -1 to 1, for turbulence, remaps and the puppets' wind. Without state: any thread may call.
// It shapes visible motion, so every result is fixed to the bit. Cells wrap far out, and what is not finite gives 0.
struct ParticleNoise {
  static float Simplex1(float x);
  static float Simplex2(float x, float y);
  static float Simplex3(float x, float y, float z);
  // The same for many points, eight at a time where the processor can. No list may be shorter than `noise`.
  static void Simplex3(std::span<const float> x, std::span<const float> y, std::span<const float> z,
                       std::span<float> noise);
  // Octaves of Simplex2, each twice as fine and half as strong as the one before. 0 without any.
  static float Fbm2(float x, float y, std::int32_t octaves);

  // One field for each seed.
  static float OpenSimplex2(std::int32_t seed, float x, float y);
  // At least one octave; octave k has the seed `seed + k`.
  static float OpenSimplex2Fbm(std::int32_t seed, float x, float y, std::int32_t octaves);
};

}  // namespace zadaradud
