#include "Scene/Parse/Textures/TexContainer.h"

#include <algorithm>
#include <array>
#include <bit>
#include <string_view>

#include "Scene/Parse/Textures/TexVariants.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

constexpr std::int32_t kNewestBody = 4;
constexpr std::int32_t kMostSlices = 128;
constexpr std::int32_t kLargestSide = 8192;

constexpr const char* kCutShort = "texture: the header is cut short";

bool ReadSizes(TexStream& file, TexContainer& container) {
  if (file.left() < 24) {
    ZLOG_ERROR("%s", kCutShort);
    return false;
  }
  const auto words = file.Words<6>();
  container.formatCode = words[0];
  container.flags = static_cast<std::uint32_t>(words[1]);
  container.textureWidth = words[2];
  container.textureHeight = words[3];
  container.imageWidth = words[4];
  container.imageHeight = words[5];

  const bool slices = container.Is(TexContainer::kSlices), unusedWord = container.texiVersion >= 1;
  if (file.left() < 9u + (slices ? 4 : 0) + (unusedWord ? 4 : 0)) {
    ZLOG_ERROR("%s", kCutShort);
    return false;
  }
  if (slices) container.sliceCount = file.Word();
  if (unusedWord) file.Word();
  if (container.sliceCount < 1 || container.sliceCount > kMostSlices) {
    ZLOG_ERROR("texture: the slice count %d is not usable", container.sliceCount);
    return false;
  }
  return true;
}

bool ReadBodyHead(TexStream& file, TexContainer& container, const IImageParser::VariantCondition& condition) {
  std::array<char, 9> stamp{};
  file.Read(stamp.data(), stamp.size());
  container.texbVersion = StampVersion(stamp, "TEXB");
  if (container.texbVersion < 1 || stamp[8] != 0) {
    ZLOG_ERROR("texture: no TEXB stamp where one belongs");
    return false;
  }
  if (container.texbVersion > kNewestBody)
    ZLOG_INFO("texture: TEXB%04d is newer than any known, read as TEXB0004", container.texbVersion);

  const bool hasType = container.texbVersion >= 3, hasVariants = container.texbVersion >= 4;
  if (file.left() < 4u + (hasType ? 4 : 0) + (hasVariants ? 4 : 0)) {
    ZLOG_ERROR("%s", kCutShort);
    return false;
  }
  container.pictureCount = file.Word();
  if (hasType) container.pictureType = file.Word();
  if (hasVariants) {
    if (!ReadVariantRecords(file, container)) return false;
    ChooseVariants(container, condition);
  }
  return true;
}

}  // namespace

std::int32_t StampVersion(const std::array<char, 9>& stamp, std::string_view letters) {
  if (std::string_view(stamp.data(), 4) != letters) return -1;
  std::int32_t version = 0;
  for (std::size_t i = 4; i < 8; ++i) {
    if (stamp[i] < '0' || stamp[i] > '9') return -1;
    version = version * 10 + (stamp[i] - '0');
  }
  return version;
}

std::optional<TexContainer> ReadContainer(TexStream& file, const IImageParser::VariantCondition& condition) {
  TexContainer container;
  std::array<char, 9> texv{}, texi{};
  file.Read(texv.data(), texv.size());
  file.Read(texi.data(), texi.size());
  container.texvVersion = StampVersion(texv, "TEXV");
  container.texiVersion = StampVersion(texi, "TEXI");
  if (container.texvVersion < 0 || container.texiVersion < 0) {
    ZLOG_ERROR("texture: the stamps are not TEXV and TEXI");
    return std::nullopt;
  }
  if (!ReadSizes(file, container) || !ReadBodyHead(file, container, condition)) return std::nullopt;

  container.format = WeFormatOfCode(container.formatCode);
  if (!container.format) {
    ZLOG_ERROR("texture: unknown pixel format code %d", container.formatCode);
    return std::nullopt;
  }
  return container;
}

ImageHeader HeaderOf(const TexContainer& container) {
  const bool points = container.Is(TexContainer::kPointSampling), clip = container.Is(TexContainer::kClip);
  const bool decoded = clip || container.HoldsEncodedPictures();

  ImageHeader header;
  header.textureWidth = container.textureWidth;
  header.textureHeight = container.textureHeight;
  header.imageWidth = container.imageWidth;
  header.imageHeight = container.imageHeight;
  header.sliceCount = container.sliceCount;
  header.formatCode = decoded ? 0 : container.formatCode;
  header.format = decoded ? TextureFormat::Rgba8 : container.format->storage;
  if (container.texbVersion >= 3 && container.pictureType >= 0 && container.pictureType <= 34)
    header.pictureType = static_cast<ImageType>(container.pictureType);
  header.pictureCount = container.pictureCount;
  header.isSpriteSheet = container.Is(TexContainer::kSpriteSheet);
  header.isClip = clip;

  const TextureWrap wrap = container.Is(TexContainer::kClamp) ? TextureWrap::Clamp : TextureWrap::Repeat;
  const TextureFilter filter = points ? TextureFilter::Nearest : TextureFilter::Linear;
  header.sample = {wrap, wrap, filter, filter, filter, static_cast<std::uint8_t>(points || clip ? 1 : 8), false};

  header.extras = {
      {"texv", {container.texvVersion}}, {"texi", {container.texiVersion}}, {"texb", {container.texbVersion}}};
  for (int i = 0; i < 4; ++i)
    header.extras["compo" + std::to_string(i + 1)].value = (container.flags & (TexContainer::kCompo1 << i)) ? 1 : 0;
  header.variantChoices = container.variantChoices;
  return header;
}

void DescribeFirstLevel(ImageHeader& header, std::int32_t width, std::int32_t height) {
  const auto texels = [](std::int32_t w, std::int32_t h) { return std::int64_t{w} * h; };
  const auto isPower = [](std::int32_t side) { return side > 1 && std::has_single_bit(static_cast<unsigned>(side)); };
  header.levelExceedsImage = header.imageWidth >= 1 && header.imageHeight >= 1 &&
                             texels(header.imageWidth, header.imageHeight) < texels(width, height);
  header.powerOfTwo = isPower(width) && isPower(height);
}

bool TexLevelHead::IsUsable(std::uint64_t bytesLeft) const {
  const auto within = [](std::int32_t value, std::int32_t most) { return value >= 1 && value <= most; };
  return within(width, kLargestSide) && within(height, kLargestSide) && within(slices, kMostSlices) &&
         decompressedSize >= 0 && storedSize >= 1 && static_cast<std::uint64_t>(storedSize) <= bytesLeft;
}

std::uint64_t TexelBytes(const TexContainer& container, const TexLevelHead& head) {
  return WeStoredBytes(*container.format, head.width, head.height, head.slices);
}

bool MayBeUnlabelledFile(const TexContainer& container, const TexLevelHead& head, std::uint64_t byteCount) {
  return container.texbVersion >= 3 && container.pictureType == -1 && byteCount != TexelBytes(container, head);
}

std::optional<TexLevelHead> ReadLevelHead(TexStream& file, const TexContainer& container) {
  const bool slices = container.Is(TexContainer::kSlices), compressible = container.texbVersion >= 2;
  if (file.left() < 12u + (slices ? 4 : 0) + (compressible ? 8 : 0)) return std::nullopt;
  TexLevelHead head;
  head.width = file.Word();
  head.height = file.Word();
  if (slices) head.slices = file.Word();
  if (compressible) {
    head.lz4 = file.Word() == 1;
    head.decompressedSize = file.Word();
  }
  head.storedSize = file.Word();
  return head;
}

}  // namespace zadaradud
