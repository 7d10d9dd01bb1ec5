#include "Scene/Parse/Textures/WPTexImageParser.h"

#include <array>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "Scene/Parse/Textures/LooseFile.h"
#include "Scene/Parse/Textures/SniffMagic.h"
#include "Scene/Parse/Textures/TexContainer.h"
#include "Scene/Parse/Textures/TexFrameTable.h"
#include "Scene/Parse/Textures/TexPictures.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

std::span<const std::uint8_t> BytesOf(const ImageData& data) {
  return {data.pixels.get(), static_cast<std::size_t>(data.byteSize)};
}

std::string StampOf(std::string file, const TexContainer& container, const TexLevelLimits& limits) {
  if (file.empty()) return file;
  for (const auto& [patch, mode] : container.chosenPatches)
    file.append(" +").append(std::to_string(patch)).append(":").append(std::to_string(mode));
  return file.append(" for ")
      .append(std::to_string(limits.surfaceSize))
      .append(" at ")
      .append(std::to_string(limits.sceneScale));
}

// What the first level tells without being decoded: whether it is padded, and what its bytes are.
void DescribeFromFirstLevel(TexStream& file, const TexContainer& container, const ClipProbe& probe,
                            ImageHeader& header) {
  if (container.pictureCount < 1 || file.left() < 4) return;
  const std::int32_t levels = file.Word();
  if (levels < 1 || static_cast<std::uint64_t>(levels) > file.left() / 12) return;
  const auto head = ReadLevelHead(file, container);
  if (!head) return;
  DescribeFirstLevel(header, head->width, head->height);
  if (head->storedSize < 1 || static_cast<std::uint64_t>(head->storedSize) > file.left()) return;

  const auto stored = static_cast<std::size_t>(head->storedSize);
  const std::uint64_t start = file.position();
  std::optional<ClipFacts> clip;
  if (container.Is(TexContainer::kClip)) {
    clip = head->lz4 ? ProbeMemory(probe, BytesOf(ReadLevelBytes(file, container, *head)))
                     : ProbeStreamWindow(probe, file.stream(), start, stored);
  } else if (!head->lz4 && MayBeUnlabelledFile(container, *head, stored)) {
    std::array<std::uint8_t, 64> first;
    const std::size_t count = std::min(stored, first.size());
    const Magic magic = file.Read(first.data(), count) ? SniffMagic(std::span(first).first(count)) : Magic::None;
    if (magic == Magic::None) return;
    header.formatCode = 0;
    header.format = TextureFormat::Rgba8;
    header.pictureType = TypeOf(magic);
    header.isClip = IsClip(magic);
    if (header.isClip) clip = ProbeStreamWindow(probe, file.stream(), start, stored);
  }
  if (clip) header.clipDuration = clip->duration;
}

}  // namespace

WPTexImageParser::Place WPTexImageParser::Find(std::string_view name, std::string& containerPath) const {
  if (HostLooseAssetIsReadable(name)) return Place::LooseFile;
  if (name.empty() || !vfs_) return Place::Nowhere;
  containerPath.append("/assets/materials/").append(name).append(".tex");
  return vfs_->Locate(containerPath) ? Place::Container : Place::LooseFile;
}

std::shared_ptr<Image> WPTexImageParser::Parse(std::string_view name) {
  std::string path;
  const Place place = Find(name, path);
  if (place == Place::LooseFile) return ParseLooseAsset(name);
  if (place == Place::Nowhere) return nullptr;
  std::string stamp = vfs_->Stamp(path);  // before anything is read
  const auto stream = vfs_->Open(path);
  if (!stream) return nullptr;

  TexStream file(stream);
  const auto container = ReadContainer(file, variantCondition);
  if (!container) return nullptr;
  const auto image = std::make_shared<Image>();
  image->name = name;
  image->stamp = StampOf(std::move(stamp), *container, {.surfaceSize = surfaceSize, .sceneScale = sceneScale});
  image->header = HeaderOf(*container);

  std::vector<PictureSize> sizes;
  if (const char* const fault =
          ReadPictures(file, *container, {.surfaceSize = surfaceSize, .sceneScale = sceneScale}, *image, sizes)) {
    ZLOG_ERROR("texture \"%s\": %s", image->name.c_str(), fault);
    return nullptr;
  }
  if (container->Is(TexContainer::kSpriteSheet)) ReadFrameTable(file, sizes, image->header.sprite);
  if (image->header.isClip && !image->slots[0].levels.empty())
    if (const auto clip = ProbeMemory(probeClip_, BytesOf(image->slots[0].levels[0])))
      image->header.clipDuration = clip->duration;
  return image;
}

ImageHeader WPTexImageParser::ParseHeader(std::string_view name) {
  std::string path;
  const Place place = Find(name, path);
  if (place == Place::LooseFile) return ParseLooseAssetHeader(name);
  const auto stream = place == Place::Container ? vfs_->Open(path) : nullptr;
  if (!stream) return {};

  TexStream file(stream);
  const auto container = ReadContainer(file, variantCondition);
  if (!container) return {};
  ImageHeader header = HeaderOf(*container);
  if (!container->Is(TexContainer::kSpriteSheet)) {
    DescribeFromFirstLevel(file, *container, probeClip_, header);
  } else if (const auto sizes = MeasurePictures(file, *container)) {
    if (sizes->front().width >= 1) DescribeFirstLevel(header, sizes->front().width, sizes->front().height);
    ReadFrameTable(file, *sizes, header.sprite);
  }
  return header;
}

std::string WPTexImageParser::PictureStamp(std::string_view name) const {
  std::string path;
  const Place place = Find(name, path);
  if (place == Place::LooseFile) {
    const auto file = ResolveLooseFile(vfs_, name);
    return file ? StampOf(vfs_, *file) : std::string();
  }
  std::string stamp = place == Place::Container ? vfs_->Stamp(path) : std::string();
  const auto stream = stamp.empty() ? nullptr : vfs_->Open(path);
  if (!stream) return {};
  TexStream file(stream);
  const auto container = ReadContainer(file, variantCondition);
  return container ? StampOf(std::move(stamp), *container, {.surfaceSize = surfaceSize, .sceneScale = sceneScale})
                   : std::string();
}

}  // namespace zadaradud
