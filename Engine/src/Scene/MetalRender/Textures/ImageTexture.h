#pragma once

#include <cstddef>
#include <cstdint>

#include "Platform/Gpu/Gpu.h"
#include "Scene/Image.h"

// From decoded pictures to textures.
namespace zadaradud::metal {

// How the GPU stores an image's texels. Compressed formats have blocks of 4 x 4 texels instead of pixels.
struct ImagePixelFormat {
  gpu::Format format = gpu::Format::Invalid;
  std::uint32_t bytesPerPixel = 0;
  std::uint32_t blockBytes = 0;

  bool compressed() const { return blockBytes != 0; }
  explicit operator bool() const { return format != gpu::Format::Invalid; }
};

// None when the device cannot show such images.
ImagePixelFormat PixelFormatOf(TextureFormat format, const gpu::Device& device);

// As many mip levels as a picture of that size can have, at most.
std::uint32_t ImageTextureLevels(std::size_t levels, std::int32_t width, std::int32_t height, std::int32_t depth = 1);

// None when the picture cannot become a texture, or one of its levels is shorter than it says. A queue makes all
// smaller levels that the picture lacks.
gpu::Ref<gpu::Texture> MakeImageTexture(gpu::Device& device, const ImagePixelFormat& format, const Image::Slot& slot,
                                        gpu::Queue* levelMaker = nullptr);

// Leaves out levels that do not fit into the texture's. False, with nothing written, when one has too few bytes.
bool UploadImageLevels(gpu::Texture& texture, const ImagePixelFormat& format, const Image::Slot& slot);

// Whether an upload of the picture would leave the texture as it is. Reads the texture back.
bool TextureHoldsImage(const gpu::Texture& texture, const ImagePixelFormat& format, const Image::Slot& slot);

}  // namespace zadaradud::metal
