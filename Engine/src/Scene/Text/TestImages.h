#pragma once

#include <cstring>
#include <string>

#include "Scene/IImageParser.h"
#include "Scene/ImageOfPixels.h"
#include "Utils/StringMap.h"

namespace zadaradud::testing {

// Keeps what is published, and counts the work.
struct PublishedImages : IImageParser {
  std::shared_ptr<Image> Parse(std::string_view name) override { return images[std::string(name)]; }
  ImageHeader ParseHeader(std::string_view) override { return {}; }
  void SetImage(std::string name, std::uint32_t width, std::uint32_t height, TextureFormat format, const void* pixels,
                std::size_t bytes) override {
    ++written;
    images[name] = ImageOfPixels(name, static_cast<int>(width), static_cast<int>(height), format, pixels, bytes);
  }
  bool MatchesImage(std::string_view name, std::uint32_t, std::uint32_t, TextureFormat, const void* pixels,
                    std::size_t bytes) const override {
    bytesCompared += bytes;
    const auto* const image = Find(images, name);
    const ImageData* const level = image && *image ? &(*image)->slots[0].levels[0] : nullptr;
    return level && std::size_t(level->byteSize) == bytes && std::memcmp(level->pixels.get(), pixels, bytes) == 0;
  }

  StringMap<std::shared_ptr<Image>> images;
  int written = 0;
  mutable std::size_t bytesCompared = 0;
};

}  // namespace zadaradud::testing
