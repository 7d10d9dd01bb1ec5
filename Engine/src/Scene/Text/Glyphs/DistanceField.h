// A distance field tells for each pixel how far the edge of the ink is: 128 on it, more inside. Drawn at any size it
// gives a sharp edge, and outlines and shadows are the same edge moved.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace zadaradud {

inline constexpr int kFieldPixelsPerEm = 32;
inline constexpr int kFieldMargin = 12;               // pixels around the ink
inline constexpr int kFieldRange = 2 * kFieldMargin;  // pixels from byte 0 to byte 255

// From a distance that is 0.5 on the edge.
inline std::uint8_t FieldByte(float distance) {
  const float scaled = distance * 256;
  return scaled >= 255 ? 255 : scaled > 0 ? static_cast<std::uint8_t>(scaled) : 0;
}

// The side of the field for ink of so many of its pixels; 0 where it would take too long to make.
inline std::uint32_t FieldSide(double ink) {
  constexpr int kLongestSide = 512;
  return ink >= 0 && ink < kLongestSide - kFieldRange + 1 ? static_cast<std::uint32_t>(ink) + kFieldRange : 0;
}

// For glyphs that have no outline. RGBA, with the same distance in all three colours.
std::vector<std::uint8_t> DistanceFieldOfCoverage(std::span<const std::uint8_t> coverage, std::uint32_t width,
                                                  std::uint32_t height);

}  // namespace zadaradud
