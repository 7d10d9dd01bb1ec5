#include "Scene/Parse/Textures/RuntimeImageSource.h"

#include <cstring>
#include <limits>

#include "Scene/ImageOfPixels.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

constexpr std::uint8_t kTransparentPixel[4] = {};

const ImageData* FirstLevel(const Image& image) {
  return image.slots.empty() || image.slots[0].levels.empty() ? nullptr : &image.slots[0].levels[0];
}

bool IsTransparentPlaceholder(const Image& image) {
  const ImageData* const level = FirstLevel(image);
  return image.header.textureWidth == 1 && image.header.textureHeight == 1 && level && level->pixels &&
         level->byteSize >= 4 && level->pixels[3] == 0;
}

bool PixelsAgree(std::uint32_t width, std::uint32_t height, TextureFormat format, const void* pixels,
                 std::size_t byteCount) {
  constexpr std::uint32_t kLargestSide = std::numeric_limits<std::int32_t>::max();
  if (!pixels || (format != TextureFormat::Rgba8 && format != TextureFormat::R8)) return false;
  if (width == 0 || height == 0 || width > kLargestSide || height > kLargestSide) return false;
  const std::uint64_t texels = std::uint64_t{width} * height, texelBytes = format == TextureFormat::R8 ? 1 : 4;
  return byteCount / texelBytes == texels && byteCount % texelBytes == 0;
}

bool IsCoverSlot(std::string_view name) { return name == kMediaThumbnail || name == kMediaPreviousThumbnail; }

}  // namespace

RuntimeImageSource::RuntimeImageSource(std::unique_ptr<IImageParser> textureParser)
    : textureParser_(std::move(textureParser)) {
  const std::lock_guard lock(mutex_);
  for (const std::string_view slot : {kMediaThumbnail, kMediaPreviousThumbnail}) {
    auto [image, revision] = MakeImageLocked(slot, 1, 1, kTransparentPixel, 4, TextureFormat::Rgba8);
    PublishLocked(std::string(slot), std::move(image), revision);
  }
}

std::shared_ptr<Image> RuntimeImageSource::UnboundTextureImage() {
  static const std::shared_ptr<Image> image = [] {
    auto made = ImageOfPixels(std::string(kUnboundTexture), 1, 1, TextureFormat::Rgba8, kTransparentPixel, 4);
    made->header.sample.magFilter = made->header.sample.minFilter = TextureFilter::Nearest;
    return made;
  }();
  return image;
}

std::shared_ptr<Image> RuntimeImageSource::Parse(std::string_view name) {
  const std::optional<std::shared_ptr<Image>> ahead = TakeReadAhead(name);
  const std::shared_ptr<Image> image = ahead ? *ahead : Read(name);
  if (!image) return nullptr;
  std::vector<std::function<void(const Image&)>> onlookers;
  {
    const std::lock_guard lock(mutex_);
    if (auto* const waiting = Find(onlookers_, name)) onlookers.swap(*waiting);
  }
  for (const auto& look : onlookers) look(*image);
  return image;
}

void RuntimeImageSource::ReadAhead(std::vector<std::string> names) {
  std::shared_ptr<PicturesAhead> ahead;
  if (!names.empty())
    ahead = std::make_shared<PicturesAhead>(std::move(names), [this](const std::string& name) { return Read(name); });
  const std::lock_guard lock(mutex_);
  ahead_.swap(ahead);
}

std::optional<std::shared_ptr<Image>> RuntimeImageSource::TakeReadAhead(std::string_view name) {
  std::shared_ptr<PicturesAhead> ahead;
  {
    const std::lock_guard lock(mutex_);
    ahead = ahead_;
  }
  return ahead ? ahead->take(name) : std::nullopt;
}

void RuntimeImageSource::LookAtNextParse(std::string_view name, std::function<void(const Image&)> look) {
  const std::lock_guard lock(mutex_);
  onlookers_[std::string(name)].push_back(std::move(look));
}

std::shared_ptr<Image> RuntimeImageSource::Read(std::string_view name) {
  if (name == kUnboundTexture) return UnboundTextureImage();
  const Resolution resolution = Resolve(name);
  if (resolution.coverPicturePath) return DecodeStandInPicture(name, *resolution.coverPicturePath);
  if (resolution.found) return resolution.image;
  return textureParser_ ? textureParser_->Parse(name) : nullptr;
}

RuntimeImageSource::Resolution RuntimeImageSource::Resolve(std::string_view name) const {
  const std::lock_guard lock(mutex_);
  if (const auto* image = Find(staticImages_, name)) return {true, *image, {}};
  if (const auto* image = Find(publishedImages_, name)) return {true, *image, {}};
  const StandIn* const standIn = Find(coverBindings_, name);
  if (!standIn) return {};
  Resolution resolution{true, ShownByLocked(*standIn), {}};
  if (!resolution.image && !standIn->pictureFailed) resolution.coverPicturePath = standIn->picturePath;
  return resolution;
}

std::shared_ptr<Image> RuntimeImageSource::ShownByLocked(const StandIn& standIn) const {
  const auto* const published = Find(publishedImages_, standIn.slot);
  const bool empty = !published || IsTransparentPlaceholder(**published);
  if (!empty) return *published;
  if (standIn.picture) return standIn.picture;
  return standIn.pictureFailed && published ? *published : nullptr;
}

std::shared_ptr<Image> RuntimeImageSource::DecodeStandInPicture(std::string_view coverKey,
                                                                const std::string& picturePath) {
  std::shared_ptr<Image> decoded = textureParser_ ? textureParser_->Parse(picturePath) : nullptr;
  if (decoded && (decoded->header.isClip || !FirstLevel(*decoded))) decoded = nullptr;

  const std::lock_guard lock(mutex_);
  StandIn* const standIn = Find(coverBindings_, coverKey);
  if (!standIn) return decoded;
  if (!standIn->picture) standIn->picture = std::move(decoded);
  standIn->pictureFailed = !standIn->picture;
  return ShownByLocked(*standIn);
}

ImageHeader RuntimeImageSource::ParseHeader(std::string_view name) {
  if (name == kUnboundTexture) return UnboundTextureImage()->header;
  if (auto header = HeaderWeHold(name)) return *std::move(header);
  return textureParser_ ? textureParser_->ParseHeader(name) : ImageHeader();
}

// What we hold costs nothing to parse, and whoever waits to see a picture wants it parsed.
std::string RuntimeImageSource::PictureStamp(std::string_view name) const {
  if (!textureParser_ || name == kUnboundTexture || Resolve(name).found) return {};
  {
    const std::lock_guard lock(mutex_);
    if (const auto* const waiting = Find(onlookers_, name); waiting && !waiting->empty()) return {};
  }
  return textureParser_->PictureStamp(name);
}

std::optional<ImageHeader> RuntimeImageSource::HeaderWeHold(std::string_view name) const {
  const std::lock_guard lock(mutex_);
  if (const auto* image = Find(staticImages_, name)) return (*image)->header;
  if (const auto* image = Find(publishedImages_, name)) return (*image)->header;
  if (const StandIn* standIn = Find(coverBindings_, name)) return standIn->header;
  return std::nullopt;
}

std::optional<std::uint64_t> RuntimeImageSource::PublishedRevision(std::string_view name) const {
  const std::lock_guard lock(mutex_);
  const std::uint64_t* stamp = Find(revisionStamps_, name);
  if (stamp) return *stamp;
  const StandIn* const standIn = Find(coverBindings_, name);
  if (!standIn) return std::nullopt;
  stamp = Find(revisionStamps_, standIn->slot);
  return stamp ? *stamp : 0;
}

void RuntimeImageSource::SetTextureSurfaceSize(std::uint32_t width, std::uint32_t height, double scale) {
  ReadAhead({});  // for the size before
  if (textureParser_) textureParser_->SetTextureSurfaceSize(width, height, scale);
}

void RuntimeImageSource::SetVariantCondition(VariantCondition condition) {
  ReadAhead({});
  if (textureParser_) textureParser_->SetVariantCondition(std::move(condition));
}

void RuntimeImageSource::SetImage(std::string name, std::uint32_t width, std::uint32_t height, TextureFormat format,
                                  const void* pixels, std::size_t byteCount) {
  if (name.empty() || name.front() == '$' || !PixelsAgree(width, height, format, pixels, byteCount)) return;
  const std::lock_guard lock(mutex_);
  auto [image, revision] = MakeImageLocked(name, width, height, pixels, byteCount, format);
  PublishLocked(std::move(name), std::move(image), revision);
}

void RuntimeImageSource::RemoveImage(std::string_view name) {
  if (name.empty() || name.front() == '$') return;
  const std::lock_guard lock(mutex_);
  if (!publishedImages_.contains(name)) return;
  Erase(revisionStamps_, name);
  Erase(publishedImages_, name);
  ++nameGeneration_;
}

void RuntimeImageSource::SetRgbaImage(std::string_view name, std::uint32_t width, std::uint32_t height,
                                      const void* pixels, std::size_t byteCount) {
  if (name.empty() || !PixelsAgree(width, height, TextureFormat::Rgba8, pixels, byteCount)) return;
  const std::lock_guard lock(mutex_);
  auto [image, revision] = MakeImageLocked(name, width, height, pixels, byteCount, TextureFormat::Rgba8);
  if (name == kMediaThumbnail) {
    const auto* const shown = Find(publishedImages_, name);
    if (shown && !IsTransparentPlaceholder(*image))
      PublishLocked(std::string(kMediaPreviousThumbnail), *shown, *Find(revisionStamps_, name));
    else
      PublishLocked(std::string(kMediaPreviousThumbnail), image, revision);
  }
  PublishLocked(std::string(name), std::move(image), revision);
}

bool RuntimeImageSource::MatchesImage(std::string_view name, std::uint32_t width, std::uint32_t height,
                                      TextureFormat format, const void* pixels, std::size_t byteCount) const {
  if (!pixels) return false;
  std::shared_ptr<Image> image;
  {
    const std::lock_guard lock(mutex_);
    if (const auto* published = Find(publishedImages_, name)) image = *published;
  }
  const ImageData* const level = image ? FirstLevel(*image) : nullptr;
  return level && level->pixels && image->header.format == format &&
         static_cast<std::uint32_t>(image->header.textureWidth) == width &&
         static_cast<std::uint32_t>(image->header.textureHeight) == height &&
         static_cast<std::uint64_t>(level->byteSize) == byteCount &&
         std::memcmp(level->pixels.get(), pixels, byteCount) == 0;
}

std::pair<std::shared_ptr<Image>, std::uint64_t> RuntimeImageSource::MakeImageLocked(
    std::string_view name, std::uint32_t width, std::uint32_t height, const void* pixels, std::size_t byteCount,
    TextureFormat format) {
  const std::uint64_t revision = ++revisionCounter_;
  return {ImageOfPixels(std::string(name) + "#" + std::to_string(revision), static_cast<std::int32_t>(width),
                        static_cast<std::int32_t>(height), format, pixels, byteCount),
          revision};
}

void RuntimeImageSource::PublishLocked(std::string name, std::shared_ptr<Image> image, std::uint64_t stamp) {
  revisionStamps_[name] = stamp;
  if (publishedImages_.insert_or_assign(std::move(name), std::move(image)).second) ++nameGeneration_;
}

bool RuntimeImageSource::HasStaticImage(std::string_view name) const {
  const std::lock_guard lock(mutex_);
  return staticImages_.contains(name);
}

bool RuntimeImageSource::SetStaticImage(std::string name, std::shared_ptr<Image> image) {
  if (name.empty() || !image || image->header.textureWidth <= 0 || image->header.textureHeight <= 0) return false;
  const std::lock_guard lock(mutex_);
  if (publishedImages_.contains(name) || coverBindings_.contains(name)) return false;
  return staticImages_.try_emplace(std::move(name), std::move(image)).second;
}

std::string RuntimeImageSource::BindCoverSlot(std::string_view slot, std::string_view picturePath) {
  if (!IsCoverSlot(slot) || picturePath.empty() || !textureParser_) return std::string(slot);
  std::string key = std::string(slot).append("|").append(picturePath);
  {
    const std::lock_guard lock(mutex_);
    if (coverBindings_.contains(key)) return key;
  }
  auto header = ReadStandInHeader(picturePath);
  if (!header) return std::string(slot);

  const std::lock_guard lock(mutex_);
  StandIn standIn{std::string(slot), std::string(picturePath), *std::move(header), nullptr, false};
  if (coverBindings_.try_emplace(key, std::move(standIn)).second) ++nameGeneration_;
  return key;
}

std::optional<ImageHeader> RuntimeImageSource::ReadStandInHeader(std::string_view picturePath) {
  ImageHeader header = textureParser_->ParseHeader(picturePath);
  const bool usable = !header.isClip && !header.isSpriteSheet && header.textureWidth >= 1 &&
                      header.textureHeight >= 1 && header.format <= TextureFormat::Rgba8;
  return usable ? std::optional(std::move(header)) : std::nullopt;
}

}  // namespace zadaradud
