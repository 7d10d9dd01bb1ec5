// The part of the texture reader for ordinary pictures and clips.
#include <algorithm>
#include <cstdint>
#include <limits>
#include <string>
#include <utility>

#include "Scene/Parse/Textures/DecodePicture.h"
#include "Scene/Parse/Textures/LevelBytes.h"
#include "Scene/Parse/Textures/LooseFile.h"
#include "Scene/Parse/Textures/MeasurePicture.h"
#include "Scene/Parse/Textures/WPTexImageParser.h"
#include "Scene/Parse/Textures/WPVideoCache.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

ImageHeader LooseHeader(std::int32_t width, std::int32_t height, ImageType type) {
  ImageHeader header;
  header.textureWidth = header.imageWidth = width;
  header.textureHeight = header.imageHeight = height;
  header.pictureType = type;
  header.pictureCount = 1;
  header.sample = {TextureWrap::Clamp,    TextureWrap::Clamp,    TextureFilter::Linear,
                   TextureFilter::Linear, TextureFilter::Linear, 8};
  header.extras = {{"compo1", {}}, {"compo2", {}}, {"compo3", {}}, {"compo4", {}}};
  return header;
}

ImageHeader ClipHeader(const ClipFacts& clip) {
  ImageHeader header = LooseHeader(clip.width, clip.height, ImageType::None);
  header.isClip = true;
  header.sample.maxAnisotropy = 1;
  header.clipDuration = clip.duration;
  return header;
}

void ReportMissing(std::string_view name) {
  if (fs::t_missing_file_observer) (*fs::t_missing_file_observer)(std::string("/assets/materials/").append(name));
}

}  // namespace

std::shared_ptr<Image> WPTexImageParser::ParseLooseAsset(std::string_view name) const {
  const auto image = std::make_shared<Image>();
  image->name = name;
  const auto refuse = [&](const char* why) {
    ZLOG_ERROR("texture \"%s\"%s", image->name.c_str(), why);
    return nullptr;
  };
  std::string clipFault;
  const auto refuseClip = [&] {
    return refuse((": the clip cannot be read" + (clipFault.empty() ? "" : ": " + clipFault)).c_str());
  };

  const auto file = ResolveLooseFile(vfs_, name);
  if (!file) {
    ReportMissing(name);
    return refuse(" not found");
  }
  if (file->isVideo) image->clipPath = HostPathOf(vfs_, *file);
  if (!image->clipPath.empty()) {
    const auto clip = ProbeHostFile(probeClip_, image->clipPath, &clipFault);
    if (!clip) return refuseClip();
    image->header = ClipHeader(*clip);
    return image;
  }

  image->stamp = StampOf(vfs_, *file);
  const auto stream = OpenLooseFile(vfs_, *file);
  const std::int64_t size = stream ? stream->Size() : 0;
  if (size <= 0) return nullptr;
  if (file->isVideo) {
    const auto clip = ProbeStreamWindow(probeClip_, stream, 0, static_cast<std::uint64_t>(size), &clipFault);
    if (clip) image->clipPath = CacheVideoByContent(*stream, ExtensionOfName(file->path));
    if (image->clipPath.empty()) return refuseClip();
    image->header = ClipHeader(*clip);
    return image;
  }

  if (const auto [width, height] = MeasurePicture(*stream); std::max(width, height) > kLargestPictureSide) {
    ZLOG_ERROR("texture \"%s\" has %d x %d pixels, and the limit is %d a side", image->name.c_str(), width, height,
               kLargestPictureSide);
    return nullptr;
  }
  if (size > std::numeric_limits<std::int32_t>::max() || !stream->SeekSet(0)) return nullptr;
  TexStream bytes(stream);
  ImageData picture = ReadBytes(bytes, static_cast<std::size_t>(size));
  if (!picture.pixels) return nullptr;
  if (!DecodePicture(picture)) return refuse(": the picture does not decode");
  image->header = LooseHeader(picture.width, picture.height, TypeOfExtension(ExtensionOfName(file->path)));
  Image::Slot& slot = image->slots.emplace_back();
  slot.width = picture.width;
  slot.height = picture.height;
  slot.levels.push_back(std::move(picture));
  return image;
}

ImageHeader WPTexImageParser::ParseLooseAssetHeader(std::string_view name) const {
  const auto file = ResolveLooseFile(vfs_, name);
  if (!file) {
    ReportMissing(name);
    return {};
  }
  if (const std::string hostPath = file->isVideo ? HostPathOf(vfs_, *file) : ""; !hostPath.empty()) {
    const auto clip = ProbeHostFile(probeClip_, hostPath);
    return clip ? ClipHeader(*clip) : ImageHeader();
  }
  const auto stream = OpenLooseFile(vfs_, *file);
  const std::int64_t size = stream ? stream->Size() : 0;
  if (size <= 0) return {};
  if (file->isVideo) {
    const auto clip = ProbeStreamWindow(probeClip_, stream, 0, static_cast<std::uint64_t>(size));
    return clip ? ClipHeader(*clip) : ImageHeader();
  }
  const auto [width, height] = MeasurePicture(*stream);
  if (width < 1 || height < 1) return {};
  return LooseHeader(width, height, TypeOfExtension(ExtensionOfName(file->path)));
}

}  // namespace zadaradud
