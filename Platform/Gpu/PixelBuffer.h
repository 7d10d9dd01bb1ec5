// A decoded video frame as its decoder hands it over: planes in plain memory, shared by reference, not changed any
// more.
#pragma once
#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <variant>
#include <vector>

namespace media {

// "BGRA", "420v" and "420f" (8-bit luma, then interleaved chroma), "x420" and "xf20" (the same with 10-bit values in
// the top bits of 16).
constexpr uint32_t fourCharacterCode(const char (&text)[5]) {
  return uint32_t(uint8_t(text[0])) << 24 | uint32_t(uint8_t(text[1])) << 16 | uint32_t(uint8_t(text[2])) << 8 |
         uint32_t(uint8_t(text[3]));
}

struct PixelPlane {
  uint32_t width = 0, height = 0;  // in texels of the plane
  size_t rowBytes = 0;
  std::vector<std::byte> bytes;
};

struct PixelBuffer {
  uint32_t format = 0;  // a four-character code
  uint32_t width = 0, height = 0;
  std::vector<PixelPlane> planes;
  bool surfaceBacked = true;  // its planes can become textures
  std::map<std::string, std::variant<std::string, std::vector<std::byte>>, std::less<>> attachments;  // colour facts
};

}  // namespace media
