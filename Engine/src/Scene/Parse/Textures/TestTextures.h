// What tests of the texture readers share: files made word by word, and the other programs' view of a picture.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/Image.h"
#include "Utils/TestCommands.h"

namespace zadaradud::testing {

inline std::string Words(const std::vector<std::int32_t>& words) {
  return {reinterpret_cast<const char*>(words.data()), words.size() * 4};
}

inline std::string Stamp(const char* text) { return {text, 9}; }

// A .tex file with plain RGBA levels unless told otherwise.
struct TexFile {
  struct Level {
    std::int32_t width, height;
    std::string bytes;
    std::int32_t decompressedSize = 0;  // not 0: the bytes are an LZ4 block
    std::string patches;                // the whole section, where there are variants
  };

  int body = 3;  // the version that decides what is in the file
  std::int32_t format = 0, flags = 0, pictureType = -1;
  std::string variants;  // with their count; empty for none
  std::vector<std::vector<Level>> pictures;
  std::string frames;

  std::string Bytes() const {
    const std::int32_t width = pictures[0][0].width, height = pictures[0][0].height;
    std::string file = Stamp("TEXV0005") + Stamp("TEXI0001") + Words({format, flags, width, height, width, height, 0});
    file += Stamp(("TEXB000" + std::to_string(body)).c_str()) + Words({static_cast<std::int32_t>(pictures.size())});
    if (body >= 3) file += Words({pictureType});
    if (body >= 4) file += variants.empty() ? Words({0}) : variants;
    for (const auto& levels : pictures) {
      file += Words({static_cast<std::int32_t>(levels.size())});
      for (const Level& level : levels) {
        file += Words({level.width, level.height});
        if (body >= 2) file += Words({level.decompressedSize != 0, level.decompressedSize});
        file += Words({static_cast<std::int32_t>(level.bytes.size())}) + level.bytes + level.patches;
      }
    }
    return file + frames;
  }
};

inline std::string BytesOf(const ImageData& level) {
  return {reinterpret_cast<const char*>(level.pixels.get()), static_cast<std::size_t>(level.byteSize)};
}

// How far two pictures of the same size are apart, over all bytes on average; 255 for different sizes.
inline double MeanDifference(std::string_view a, std::string_view b) {
  if (a.size() != b.size() || a.empty()) return 255;
  double sum = 0;
  for (std::size_t i = 0; i < a.size(); ++i)
    sum += std::abs(static_cast<std::uint8_t>(a[i]) - static_cast<std::uint8_t>(b[i]));
  return sum / static_cast<double>(a.size());
}

}  // namespace zadaradud::testing
