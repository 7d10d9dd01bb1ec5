#include "Scene/Parse/Textures/TexPictures.h"

#include <lz4.h>

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "Scene/ColourUnseenEdges.h"
#include "Scene/Parse/Textures/DecodePicture.h"
#include "Scene/Parse/Textures/LevelBytes.h"
#include "Scene/Parse/Textures/PictureEdge.h"
#include "Scene/Parse/Textures/SniffMagic.h"
#include "Scene/Parse/Textures/TexVariants.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

enum class LevelKind { Raw, Picture, Clip };

struct DecodedLevel {
  ImageData data;
  LevelKind kind = LevelKind::Raw;
  ImageType sniffed = ImageType::None;
};

bool SkipLevel(TexStream& file, const TexContainer& container, const TexLevelHead& head) {
  return file.Skip(static_cast<std::uint64_t>(head.storedSize)) && ReadLevelPatches(file, container, nullptr);
}

bool PictureCountIsUsable(const TexStream& file, const TexContainer& container) {
  return container.pictureCount >= 1 && static_cast<std::uint64_t>(container.pictureCount) <= file.left() / 4;
}

LevelKind KindOf(const TexContainer& container, const TexLevelHead& head, const ImageData& bytes, ImageType& sniffed) {
  if (container.Is(TexContainer::kClip)) return LevelKind::Clip;
  if (container.HoldsEncodedPictures()) return LevelKind::Picture;
  if (!MayBeUnlabelledFile(container, head, static_cast<std::uint64_t>(bytes.byteSize))) return LevelKind::Raw;
  const Magic magic = SniffMagic({bytes.pixels.get(), static_cast<std::size_t>(bytes.byteSize)});
  sniffed = TypeOf(magic);
  return IsClip(magic) ? LevelKind::Clip : magic == Magic::None ? LevelKind::Raw : LevelKind::Picture;
}

// A volume's picture holds its slices one below the other.
bool DecodeLevelPicture(const TexLevelHead& head, ImageData& data) {
  if (!DecodePicture(data)) {
    ZLOG_ERROR("texture: an embedded picture does not decode");
    return false;
  }
  if (head.slices < 2) return true;
  if (data.width != head.width || data.height != head.height * head.slices) {
    ZLOG_ERROR("texture: a volume picture is not its slices stacked");
    return false;
  }
  data.height = head.height;
  data.depth = head.slices;
  return true;
}

// A sheet's frames lie wherever its table says.
void ContinuePadded(const TexContainer& container, LevelKind kind, ImageData& level) {
  if (kind == LevelKind::Clip || container.Is(TexContainer::kSpriteSheet)) return;
  const auto share = [](std::int32_t side, std::int32_t picture, std::int32_t texture) {
    return texture < 1 ? side : static_cast<std::int32_t>(std::int64_t{side} * picture / texture);
  };
  ContinuePicture(level, kind == LevelKind::Raw ? *container.format : *WeFormatOfCode(0),
                  share(level.width, container.imageWidth, container.textureWidth),
                  share(level.height, container.imageHeight, container.textureHeight));
}

std::optional<DecodedLevel> DecodeLevel(const TexContainer& container, const TexLevelHead& head, ImageData bytes,
                                        std::vector<TexLevelPatch> patches) {
  DecodedLevel level{std::move(bytes)};
  level.kind = KindOf(container, head, level.data, level.sniffed);
  level.data.width = head.width;
  level.data.height = head.height;
  switch (level.kind) {
    case LevelKind::Clip:
      break;
    case LevelKind::Picture:
      if (!DecodeLevelPicture(head, level.data)) return std::nullopt;
      ApplyPatches(container, head, std::move(patches), 0, level.data);
      break;
    case LevelKind::Raw:
      if (static_cast<std::uint64_t>(level.data.byteSize) < TexelBytes(container, head)) {
        ZLOG_ERROR("texture: a level is shorter than its size needs");
        return std::nullopt;
      }
      level.data.depth = head.slices;
      ApplyPatches(container, head, std::move(patches), container.formatCode, level.data);
      if (container.format->code == 0 && head.slices < 2)
        ColourUnseenEdges(level.data.pixels.get(), head.width, head.height);
      break;
  }
  ContinuePadded(container, level.kind, level.data);
  return level;
}

// Reads one picture after the other. Every step returns what is wrong with the file, or null.
class PictureReader {
 public:
  PictureReader(TexStream& file, const TexContainer& container, const TexLevelLimits& limits, Image& image,
                std::vector<PictureSize>& sizes)
      : file_(file),
        container_(container),
        limits_(limits),
        bytesLeft_(limits.mostBytes),
        image_(image),
        sizes_(sizes) {
    const bool maySkip = container.pictureCount == 1 && !container.Is(TexContainer::kSpriteSheet) &&
                         !container.Is(TexContainer::kClip) && !container.Is(TexContainer::kSlices) &&
                         (container.texbVersion < 3 || container.pictureType != -1);
    if (!maySkip) limits_.surfaceSize = 0;
  }

  const char* ReadPicture() {
    if (file_.left() < 4) return "the file ends inside the level tables";
    const std::int32_t levels = file_.Word();
    if (levels < 0 || static_cast<std::uint64_t>(levels) > file_.left() / 12) return "the level count is not usable";
    if (image_.slots.empty() && levels == 0) return "the first picture has no levels";

    picture_ = {};
    dropTheRest_ = false;
    sizes_.emplace_back();
    for (std::int32_t i = 0; i < levels; ++i)
      if (const char* const fault = ReadLevel(i == 0, i + 1 == levels)) return fault;
    image_.slots.push_back(std::move(picture_));
    return nullptr;
  }

 private:
  const char* ReadLevel(bool isLargest, bool isSmallest) {
    const auto head = ReadLevelHead(file_, container_);
    if (!head || !head->IsUsable(file_.left())) return "a level header is not usable";
    if (isLargest) {
      sizes_.back() = {head->width, head->height};
      if (image_.slots.empty()) DescribeFirstLevel(image_.header, head->width, head->height);
    }
    if (dropTheRest_ || (!isSmallest && NextLevelCoversSurface(*head)))
      return SkipLevel(file_, container_, *head) ? nullptr : "a level lies outside the file";

    ImageData bytes = ReadLevelBytes(file_, container_, *head);
    if (!bytes.pixels) return "a level cannot be read";
    std::vector<TexLevelPatch> patches;
    if (!ReadLevelPatches(file_, container_, &patches)) return "a level's variant patches are cut short";
    auto level = DecodeLevel(container_, *head, std::move(bytes), std::move(patches));
    if (!level || !FitsIntoMemory(level->data)) return "a level cannot be used";
    return Keep(*std::move(level), isLargest);
  }

  // A level of a few megabytes may expand to a thousand, and a file can have many.
  bool FitsIntoMemory(const ImageData& level) {
    const auto bytes = static_cast<std::uint64_t>(level.byteSize);
    if (bytes > bytesLeft_) {
      ZLOG_ERROR("texture: the levels take more memory than any picture needs");
      return false;
    }
    bytesLeft_ -= bytes;
    return true;
  }

  const char* Keep(DecodedLevel level, bool isLargest) {
    if (!kind_) {
      kind_ = level.kind;
      DescribeKind(level, isLargest);
    } else if (level.kind != *kind_) {
      if (picture_.levels.empty()) return "a picture's levels are not of the first picture's kind";
      ZLOG_ERROR("texture \"%s\": a level is not of the first level's kind; it and the levels after it are dropped",
                 image_.name.c_str());
      dropTheRest_ = true;
      return nullptr;
    }
    if (picture_.levels.empty()) {
      picture_.width = level.data.width;
      picture_.height = level.data.height;
      picture_.depth = level.data.depth;
    }
    picture_.levels.push_back(std::move(level.data));
    return nullptr;
  }

  // Looks ahead, and comes back to the bytes of the level whose head was read.
  bool NextLevelCoversSurface(const TexLevelHead& head) {
    if (limits_.surfaceSize == 0) return false;
    const std::uint64_t here = file_.position();
    bool covers = false;
    if (SkipLevel(file_, container_, head) && file_.left() >= 8) {
      const auto [width, height] = file_.Words<2>();
      covers = width >= 1 && height >= 1 &&
               static_cast<std::uint64_t>(std::max(width, height)) >= limits_.surfaceSize &&
               width >= std::floor(sizes_.back().width * limits_.sceneScale) &&
               height >= std::floor(sizes_.back().height * limits_.sceneScale);
    }
    file_.MoveTo(here);
    return covers;
  }

  void DescribeKind(const DecodedLevel& level, bool isLargest) {
    if (level.kind == LevelKind::Raw) return;
    ImageHeader& header = image_.header;
    header.format = TextureFormat::Rgba8;
    header.formatCode = 0;
    if (level.kind == LevelKind::Clip) {
      header.isClip = true;
      return;
    }
    if (isLargest) DescribeFirstLevel(header, level.data.width, level.data.height);
    if (level.sniffed != ImageType::None) header.pictureType = level.sniffed;
  }

  TexStream& file_;
  const TexContainer& container_;
  TexLevelLimits limits_;
  std::uint64_t bytesLeft_;  // that levels may still take
  Image& image_;
  std::vector<PictureSize>& sizes_;
  Image::Slot picture_;  // the one being read
  bool dropTheRest_ = false;
  std::optional<LevelKind> kind_;  // of every level that is kept
};

}  // namespace

ImageData ReadLevelBytes(TexStream& file, const TexContainer& container, const TexLevelHead& head) {
  const auto stored = static_cast<std::size_t>(head.storedSize);
  if (!head.lz4) return ReadBytes(file, stored);

  constexpr std::uint64_t kMostBytes = 1u << 30;
  const auto size = static_cast<std::size_t>(head.decompressedSize);
  if (size < 1 || size > std::max(TexelBytes(container, head), kMostBytes) || size > MostExpandedBytes(stored)) {
    ZLOG_ERROR("texture: a compressed level claims an impossible size");
    return {};
  }
  const ImageData compressed = ReadBytes(file, stored);
  ImageData level;
  if (!compressed.pixels || !(level.pixels = AllocateBytes(size))) return {};
  if (LZ4_decompress_safe(reinterpret_cast<const char*>(compressed.pixels.get()),
                          reinterpret_cast<char*>(level.pixels.get()), head.storedSize,
                          head.decompressedSize) != head.decompressedSize) {
    ZLOG_ERROR("texture: a compressed level does not expand to its stated size");
    return {};
  }
  level.byteSize = head.decompressedSize;
  return level;
}

const char* ReadPictures(TexStream& file, const TexContainer& container, const TexLevelLimits& limits, Image& image,
                         std::vector<PictureSize>& sizes) {
  if (!PictureCountIsUsable(file, container)) return "the picture count is not usable";
  PictureReader reader(file, container, limits, image, sizes);
  const std::int32_t count = container.Is(TexContainer::kSpriteSheet) ? container.pictureCount : 1;
  for (std::int32_t i = 0; i < count; ++i)
    if (const char* const fault = reader.ReadPicture()) return fault;
  return nullptr;
}

std::optional<std::vector<PictureSize>> MeasurePictures(TexStream& file, const TexContainer& container) {
  if (!PictureCountIsUsable(file, container)) return std::nullopt;
  std::vector<PictureSize> sizes;
  for (std::int32_t i = 0; i < container.pictureCount; ++i) {
    if (file.left() < 4) return std::nullopt;
    const std::int32_t levels = file.Word();
    if (levels < 0 || static_cast<std::uint64_t>(levels) > file.left() / 12) return std::nullopt;
    sizes.emplace_back();
    for (std::int32_t level = 0; level < levels; ++level) {
      const auto head = ReadLevelHead(file, container);
      if (!head || !head->IsUsable(file.left()) || !SkipLevel(file, container, *head)) return std::nullopt;
      if (level == 0) sizes.back() = {head->width, head->height};
    }
  }
  return sizes;
}

}  // namespace zadaradud
