#include "Scene/ImageOfPixels.h"

#include <cstring>
#include <utility>

namespace zadaradud {

std::shared_ptr<Image> ImageOfPixels(std::string name, std::int32_t width, std::int32_t height, TextureFormat format,
                                     const void* pixels, std::size_t byteCount) {
  const auto image = std::make_shared<Image>();
  image->name = std::move(name);

  ImageHeader& header = image->header;
  header.textureWidth = header.imageWidth = width;
  header.textureHeight = header.imageHeight = height;
  header.format = format;
  header.formatCode = format == TextureFormat::R8 ? 9 : 0;
  header.pictureCount = 1;
  header.sample = {TextureWrap::Clamp, TextureWrap::Clamp, TextureFilter::Linear, TextureFilter::Linear};
  header.extras = {{"compo1", {1}}, {"compo2", {1}}, {"compo3", {1}}, {"compo4", {1}}};

  ImageData level;
  level.width = width;
  level.height = height;
  level.byteSize = static_cast<std::int64_t>(byteCount);
  level.pixels.reset(new std::uint8_t[byteCount]);
  std::memcpy(level.pixels.get(), pixels, byteCount);

  Image::Slot& slot = image->slots.emplace_back();
  slot.width = width;
  slot.height = height;
  slot.levels.push_back(std::move(level));
  return image;
}

}  // namespace zadaradud
