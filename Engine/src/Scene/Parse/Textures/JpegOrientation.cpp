#include "Scene/Parse/Textures/JpegOrientation.h"

#include <cstddef>
#include <cstring>
#include <optional>
#include <string_view>
#include <utility>

#include "Scene/Parse/Textures/LevelBytes.h"

namespace zadaradud {
namespace {

using Bytes = std::span<const std::uint8_t>;

// The TIFF block inside of an EXIF segment, in either byte order. Offsets are checked by the caller.
struct Tiff {
  Bytes bytes;
  bool littleEndian;

  std::uint32_t Number(std::size_t at, std::size_t size) const {
    std::uint32_t value = 0;
    for (std::size_t i = 0; i < size; ++i) value = value << 8 | bytes[at + (littleEndian ? size - 1 - i : i)];
    return value;
  }
  std::uint32_t U16(std::size_t at) const { return Number(at, 2); }
  std::uint32_t U32(std::size_t at) const { return Number(at, 4); }
};

// Nothing when the block has no note of the orientation.
std::optional<int> TiffOrientation(Bytes bytes) {
  const bool little = bytes[0] == 'I' && bytes[1] == 'I', big = bytes[0] == 'M' && bytes[1] == 'M';
  const Tiff tiff{bytes, little};
  if ((!little && !big) || tiff.U16(2) != 42) return std::nullopt;
  const std::size_t directory = tiff.U32(4);
  if (directory + 2 > bytes.size()) return std::nullopt;
  const std::size_t count = tiff.U16(directory);
  if (directory + 2 + count * 12 > bytes.size()) return std::nullopt;

  constexpr std::uint32_t kOrientationTag = 0x112, kShort = 3;
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t entry = directory + 2 + i * 12;
    if (tiff.U16(entry) != kOrientationTag || tiff.U16(entry + 2) != kShort || tiff.U32(entry + 4) != 1) continue;
    const std::uint32_t value = tiff.U16(entry + 8);
    return value >= 1 && value <= 8 ? static_cast<int>(value) : 1;
  }
  return std::nullopt;
}

}  // namespace

int JpegOrientation(Bytes bytes) {
  using namespace std::string_view_literals;
  if (bytes.size() < 6 || bytes[0] != 0xFF || bytes[1] != 0xD8) return 1;
  std::size_t at = 2;
  while (at < bytes.size() && bytes[at] == 0xFF) {
    while (at < bytes.size() && bytes[at] == 0xFF) ++at;
    if (at == bytes.size()) break;
    const std::uint8_t marker = bytes[at++];
    if (marker == 0x01 || (marker >= 0xD0 && marker <= 0xD7)) continue;
    if (marker == 0xD9 || marker == 0xDA || at + 2 > bytes.size()) break;

    const std::size_t length = bytes[at] << 8 | bytes[at + 1];
    if (length < 2 || at + length > bytes.size()) break;
    if (marker == 0xE1 && length > 15 && std::memcmp(&bytes[at + 2], "Exif\0", 6) == 0)
      if (const auto orientation = TiffOrientation(bytes.subspan(at + 8, length - 8))) return *orientation;
    at += length;
  }
  return 1;
}

bool OrientRGBA(ImageData& picture, int orientation) {
  if (orientation < 2 || orientation > 8) return true;
  const bool fromRight = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
  const bool fromBottom = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
  ImageData::Pixels turned = AllocateBytes(picture.byteSize);
  if (!turned) return false;

  const std::ptrdiff_t width = picture.width, height = picture.height;
  std::ptrdiff_t across = fromRight ? -4 : 4, down = fromBottom ? -4 * width : 4 * width;
  const std::uint8_t* row =
      picture.pixels.get() + (fromRight ? 4 * (width - 1) : 0) + (fromBottom ? 4 * width * (height - 1) : 0);
  if (SwapsSides(orientation)) {
    std::swap(across, down);
    std::swap(picture.width, picture.height);
  }
  std::uint8_t* out = turned.get();
  for (std::int32_t y = 0; y < picture.height; ++y, row += down) {
    const std::uint8_t* source = row;
    for (std::int32_t x = 0; x < picture.width; ++x, source += across, out += 4) std::memcpy(out, source, 4);
  }
  picture.pixels = std::move(turned);
  return true;
}

}  // namespace zadaradud
