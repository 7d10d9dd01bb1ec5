#include "Scene/MetalRender/Textures/ImageTexture.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <limits>
#include <vector>

#include "Scene/ColourUnseenEdges.h"

namespace zadaradud::metal {
namespace {

// Larger pieces take many times longer: their memory comes fresh from the system each time.
constexpr std::size_t kReadBackBytes = 1 << 20;

std::int32_t MipSide(std::uint32_t full, std::size_t level) {
  return std::max(1, static_cast<std::int32_t>(full >> level));
}

// How the bytes of one level lie, in rows of pixels or of blocks.
struct LevelRows {
  std::size_t bytes, count, slices;

  LevelRows(const ImagePixelFormat& format, const ImageData& level)
      : bytes(format.compressed() ? (std::size_t(level.width) + 3) / 4 * format.blockBytes
                                  : std::size_t(level.width) * format.bytesPerPixel),
        count(format.compressed() ? (std::size_t(level.height) + 3) / 4 : std::size_t(level.height)),
        slices(std::size_t(std::max(level.depth, 1))) {}

  // Divides, since the numbers come from files and their product may not fit.
  bool reachTo(std::size_t rows, std::int64_t byteSize) const {
    return byteSize >= 0 && bytes != 0 && std::size_t(byteSize) / bytes >= rows;
  }
};

bool HasPixels(const ImageData& level) { return level.pixels && level.width >= 1 && level.height >= 1; }

// What of a level fits into the texture's. An empty region: nothing.
gpu::Region RegionOf(const gpu::TextureDesc& texture, const ImagePixelFormat& format, const ImageData& level,
                     std::size_t index) {
  if (!HasPixels(level)) return {};
  const std::int32_t mipWidth = MipSide(texture.width, index), mipHeight = MipSide(texture.height, index);
  const std::int32_t width = std::min(mipWidth, level.width), height = std::min(mipHeight, level.height);
  // A block can be cut only where the texture ends.
  if (format.compressed() &&
      ((width % 4 != 0 && level.width < mipWidth) || (height % 4 != 0 && level.height < mipHeight)))
    return {};
  const std::int32_t depth =
      texture.type == gpu::TexType::D3 ? std::min(MipSide(texture.depth, index), std::max(level.depth, 1)) : 1;
  return {.width = std::uint32_t(width), .height = std::uint32_t(height), .depth = std::uint32_t(depth)};
}

bool HasEnoughBytes(const ImagePixelFormat& format, const ImageData& level, const gpu::Region& region) {
  const LevelRows rows(format, level);
  const std::size_t lastSlice = format.compressed() ? (region.height + 3) / 4 : region.height;
  return rows.reachTo(rows.count * (region.depth - 1) + lastSlice, level.byteSize);
}

// Whether nothing of the level was cut off, so that the texture can tell whether it is this one.
bool LevelIsWrittenWhole(const gpu::TextureDesc& texture, const ImagePixelFormat& format, const ImageData& level,
                         std::size_t index) {
  const gpu::Region region = RegionOf(texture, format, level, index);
  return region.width == std::uint32_t(level.width) && region.height == std::uint32_t(level.height);
}

bool IsCutOut(const ImageData& pixels) {
  for (std::int64_t i = 3; i < pixels.byteSize; i += 4)
    if (pixels.pixels[std::size_t(i)] != 255) return true;
  return false;
}

// Four pixels become one. What can't be seen has no say in the colour.
std::array<std::uint8_t, 4> Merged(const std::array<const std::uint8_t*, 4>& four) {
  std::array<std::uint32_t, 4> sum{};
  for (const std::uint8_t* pixel : four) {
    for (std::size_t c = 0; c < 3; ++c) sum[c] += pixel[c] * pixel[3];
    sum[3] += pixel[3];
  }
  std::array<std::uint8_t, 4> merged{0, 0, 0, std::uint8_t((sum[3] + 2) / 4)};
  for (std::size_t c = 0; c < 3 && sum[3] != 0; ++c) merged[c] = std::uint8_t((sum[c] + sum[3] / 2) / sum[3]);
  return merged;
}

// The GPU would mix the black behind transparent pixels into the edges of what is cut out.
void WriteLevelsOfCutOut(gpu::Texture& texture, const ImageData& largest) {
  const std::uint8_t* from = largest.pixels.get();
  std::vector<std::uint8_t> before, now;
  std::int32_t width = largest.width, height = largest.height;
  for (std::uint32_t level = 1; level < texture.desc().levels; ++level) {
    const std::int32_t smallWidth = std::max(width / 2, 1), smallHeight = std::max(height / 2, 1);
    now.resize(std::size_t(smallWidth) * smallHeight * 4);
    std::uint8_t* to = now.data();
    for (std::int32_t y = 0; y < smallHeight; ++y) {
      const std::uint8_t* const upper = from + std::size_t(2 * y) * width * 4;
      const std::uint8_t* const lower = 2 * y + 1 < height ? upper + std::size_t(width) * 4 : upper;
      for (std::int32_t x = 0; x < smallWidth; ++x, to += 4) {
        const std::size_t left = std::size_t(x) * 8, right = 2 * x + 1 < width ? left + 4 : left;
        std::ranges::copy(Merged({upper + left, upper + right, lower + left, lower + right}), to);
      }
    }
    width = smallWidth;
    height = smallHeight;
    ColourUnseenEdges(now.data(), width, height);
    texture.write({.width = std::uint32_t(width), .height = std::uint32_t(height)}, level, now.data(),
                  std::size_t(width) * 4, now.size());
    before.swap(now);
    from = before.data();
  }
}

// Others may read the texture at once, through queues of their own.
bool MakeLevels(gpu::Queue& queue, const gpu::Ref<gpu::Texture>& texture, const ImageData& largest) {
  if (texture->desc().format == gpu::Format::RGBA8 && IsCutOut(largest)) {
    WriteLevelsOfCutOut(*texture, largest);
    return true;
  }
  const auto commands = queue.commandBuffer();
  const auto blit = commands ? commands->blit() : nullptr;
  if (!blit) return false;
  blit->generateMipmaps(texture);
  blit->end();
  commands->commit();
  commands->wait();
  return commands->status() == gpu::Status::Completed;
}

}  // namespace

ImagePixelFormat PixelFormatOf(TextureFormat format, const gpu::Device& device) {
  const auto compressed = [&](gpu::Format blocks, std::uint32_t blockBytes) -> ImagePixelFormat {
    if (!device.supportsBC()) return {};
    return {blocks, 0, blockBytes};
  };
  switch (format) {
    case TextureFormat::Dxt1:
      return compressed(gpu::Format::BC1, 8);
    case TextureFormat::Dxt3:
      return compressed(gpu::Format::BC2, 16);
    case TextureFormat::Dxt5:
      return compressed(gpu::Format::BC3, 16);
    case TextureFormat::Bc7:
      return compressed(gpu::Format::BC7, 16);
    case TextureFormat::Rgba8:
      return {gpu::Format::RGBA8, 4};
    case TextureFormat::Rg8:
      return {gpu::Format::RG8, 2};
    case TextureFormat::R8:
      return {gpu::Format::R8, 1};
    case TextureFormat::Rgba16f:
      return {gpu::Format::RGBA16F, 8};
    case TextureFormat::Rg16f:
      return {gpu::Format::RG16F, 4};
    case TextureFormat::R16f:
      return {gpu::Format::R16F, 2};
    case TextureFormat::Rgba1010102:
      return {gpu::Format::RGB10A2, 4};
    case TextureFormat::Rgba16:
      return {gpu::Format::RGBA16, 8};
    case TextureFormat::Rgba16Signed:
      return {gpu::Format::RGBA16S, 8};
    case TextureFormat::Depth32f:
      break;
  }
  return {};
}

std::uint32_t ImageTextureLevels(std::size_t levels, std::int32_t width, std::int32_t height, std::int32_t depth) {
  const auto side = static_cast<std::uint32_t>(std::max({width, height, depth, 1}));
  return std::uint32_t(std::min<std::size_t>(levels, std::size_t(std::bit_width(side))));
}

gpu::Ref<gpu::Texture> MakeImageTexture(gpu::Device& device, const ImagePixelFormat& format, const Image::Slot& slot,
                                        gpu::Queue* levelMaker) {
  const bool volume = slot.depth >= 2;
  if (slot.width < 1 || slot.height < 1 || slot.levels.empty() || (format.compressed() && volume)) return nullptr;
  const std::size_t levels = levelMaker ? std::numeric_limits<std::size_t>::max() : slot.levels.size();
  const auto texture = device.makeTexture({.type = volume ? gpu::TexType::D3 : gpu::TexType::D2,
                                           .format = format.format,
                                           .width = std::uint32_t(slot.width),
                                           .height = std::uint32_t(slot.height),
                                           .depth = std::uint32_t(std::max(slot.depth, 1)),
                                           .levels = ImageTextureLevels(levels, slot.width, slot.height, slot.depth)});
  if (!texture || !UploadImageLevels(*texture, format, slot)) return nullptr;
  return !levelMaker || MakeLevels(*levelMaker, texture, slot.levels.front()) ? texture : nullptr;
}

bool UploadImageLevels(gpu::Texture& texture, const ImagePixelFormat& format, const Image::Slot& slot) {
  const gpu::TextureDesc& desc = texture.desc();
  if (format.compressed() && desc.type == gpu::TexType::D3) return false;
  const std::size_t count = std::min<std::size_t>(desc.levels, slot.levels.size());
  for (std::size_t i = 0; i < count; ++i) {
    const gpu::Region region = RegionOf(desc, format, slot.levels[i], i);
    if (region.width != 0 && !HasEnoughBytes(format, slot.levels[i], region)) return false;
  }
  for (std::size_t i = 0; i < count; ++i) {
    const ImageData& level = slot.levels[i];
    const gpu::Region region = RegionOf(desc, format, level, i);
    if (region.width == 0) continue;
    const LevelRows rows(format, level);
    texture.write(region, std::uint32_t(i), level.pixels.get(), rows.bytes, rows.count * rows.bytes);
  }
  return true;
}

bool TextureHoldsImage(const gpu::Texture& texture, const ImagePixelFormat& format, const Image::Slot& slot) {
  const gpu::TextureDesc& desc = texture.desc();
  if (desc.levels < slot.levels.size() || desc.width != std::uint32_t(slot.width) ||
      desc.height != std::uint32_t(slot.height) || desc.depth != std::uint32_t(std::max(slot.depth, 1)))
    return false;

  std::vector<std::uint8_t> texels;
  const std::size_t rowHeight = format.compressed() ? 4 : 1;
  for (std::size_t i = 0; i < slot.levels.size(); ++i) {
    const ImageData& level = slot.levels[i];
    if (!HasPixels(level)) continue;
    const LevelRows rows(format, level);
    if (!LevelIsWrittenWhole(desc, format, level, i) || !rows.reachTo(rows.count * rows.slices, level.byteSize))
      return false;

    const std::size_t chunkRows = std::max<std::size_t>(kReadBackBytes / rows.bytes, 1);
    texels.resize(std::max(texels.size(), std::min(chunkRows, rows.count) * rows.bytes));
    const std::uint8_t* expected = level.pixels.get();
    for (std::size_t slice = 0; slice < rows.slices; ++slice) {
      for (std::size_t row = 0; row < rows.count; row += chunkRows) {
        const std::size_t count = std::min(chunkRows, rows.count - row), y = row * rowHeight;
        const gpu::Region region{
            .y = std::uint32_t(y),
            .z = std::uint32_t(slice),
            .width = std::uint32_t(level.width),
            .height = std::uint32_t(std::min(count * rowHeight, std::size_t(level.height) - y)),
        };
        if (!texture.read(region, std::uint32_t(i), texels.data(), rows.bytes, 0)) return false;
        if (std::memcmp(texels.data(), expected, count * rows.bytes) != 0) return false;
        expected += count * rows.bytes;
      }
    }
  }
  return true;
}

}  // namespace zadaradud::metal
