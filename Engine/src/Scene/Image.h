#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "Scene/SpriteAnimation.h"
#include "Scene/TextureFormat.h"

namespace zadaradud {

// What kind of encoded picture an image came from; a .tex header may carry other codes, which are kept.
enum class ImageType : std::int32_t { None = -1, Bmp = 0, Jpeg = 2, Png = 13, Targa = 17, Tiff = 18, Gif = 25 };

// A named number that came with a texture, such as "compo1" or "texv".
struct ImageExtra {
  std::int32_t value = 0;
};

// All that is known of a texture without its pixels. As constructed, it stands for a texture that cannot be read.
struct ImageHeader {
  std::int32_t textureWidth = 0, textureHeight = 0;  // as stored
  std::int32_t imageWidth = 0, imageHeight = 0;      // the part that holds the picture
  std::int32_t sliceCount = 1;                       // depth of a volume texture
  std::int32_t formatCode = 0;                       // of the .tex file; 0 for decoded pictures and clips
  bool levelExceedsImage = false;                    // the picture is padded inside a larger texture
  bool powerOfTwo = false;
  bool isClip = false;  // the bytes are a video, not texels
  double clipDuration = 0;
  ImageType pictureType = ImageType::None;
  TextureFormat format = TextureFormat::Rgba8;
  std::int32_t pictureCount = 0;
  bool isSpriteSheet = false;
  TextureSample sample;
  SpriteAnimation sprite;
  std::map<std::string, ImageExtra, std::less<>> extras;
  std::map<std::string, std::string, std::less<>> variantChoices;  // condition to choice
};

// One mip level. The bytes carry their own release function, since different decoders allocate them.
struct ImageData {
  using Pixels = std::unique_ptr<std::uint8_t[], void (*)(std::uint8_t*)>;

  std::int32_t width = 0, height = 0, depth = 1;
  std::int64_t byteSize = 0;
  Pixels pixels{nullptr, [](std::uint8_t* p) { delete[] p; }};
};

// A decoded texture, always shared and never changed once published.
struct Image {
  // One picture; a sprite sheet may have several.
  struct Slot {
    std::int32_t width = 0, height = 0, depth = 1;
    std::vector<ImageData> levels;  // largest first
  };

  ImageHeader header;
  std::vector<Slot> slots;
  std::string name;      // as it was asked for
  std::string clipPath;  // host path of a loose clip
  std::string stamp;     // IImageParser::PictureStamp(), as it was before the picture was read
};

}  // namespace zadaradud
