#include "Scene/Host/MediaRelay.h"

#include <algorithm>
#include <array>
#include <nlohmann/json.hpp>

#include "Runtime/Events/MediaEvents.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Textures/RuntimeImageSource.h"

namespace zadaradud {
namespace {

constexpr std::size_t kMostEvents = 16;

bool IsEmpty(const ArtworkPayload& artwork) {
  return artwork.width == 0 && artwork.height == 0 && artwork.pixels.empty();
}

bool IsPicture(const ArtworkPayload& artwork) {
  const auto& [width, height, pixels] = artwork;
  return width >= 1 && height >= 1 && width < (1u << 31) && height < (1u << 31) &&
         pixels.size() == std::uint64_t(width) * height * 4;
}

bool PublishSystemMediaArtwork(RuntimeImageSource& images, const ArtworkPayload& artwork) {
  static constexpr std::array<std::uint8_t, 4> kNothing{};
  const auto holds = [&images](std::string_view name, std::uint32_t width, std::uint32_t height, const void* pixels,
                               std::size_t size) {
    return images.MatchesImage(name, width, height, TextureFormat::Rgba8, pixels, size);
  };
  if (IsEmpty(artwork)) {
    if (holds(kMediaThumbnail, 1, 1, kNothing.data(), 4) && holds(kMediaPreviousThumbnail, 1, 1, kNothing.data(), 4))
      return false;
    images.SetRgbaImage(std::string(kMediaThumbnail), 1, 1, kNothing.data(), 4);
    return true;
  }
  const auto& [width, height, pixels] = artwork;
  if (holds(kMediaThumbnail, width, height, pixels.data(), pixels.size())) return false;
  images.SetRgbaImage(std::string(kMediaThumbnail), width, height, pixels.data(), pixels.size());
  return true;
}

}  // namespace

void MediaRelay::setEnabled(bool on) {
  enabled_ = on;
  if (on) return;
  events_.clear();
  artwork_.reset();
}

void MediaRelay::retain(std::string_view json) {
  const nlohmann::json event = nlohmann::json::parse(json, nullptr, false);
  if (!event.is_object() || !event.contains("type") || !event["type"].is_string()) return;
  const std::string type = event["type"];
  const auto known = std::ranges::find(events_, type, &std::pair<std::string, std::string>::first);
  if (known != events_.end()) {
    known->second = json;
  } else if (events_.size() < kMostEvents) {
    events_.emplace_back(type, json);
  }
}

void MediaRelay::replayTo(SceneRuntimeContext& context) const {
  for (const auto& [type, json] : events_) context.media->DispatchMediaEventJson(json);
}

bool MediaRelay::showArtwork(IImageParser* images, ArtworkPayload artwork) {
  if (!IsEmpty(artwork) && !IsPicture(artwork)) return false;
  artwork_ = std::move(artwork);
  auto* const source = dynamic_cast<RuntimeImageSource*>(images);
  return source && PublishSystemMediaArtwork(*source, *artwork_);
}

void MediaRelay::replayArtwork(IImageParser* images) const {
  if (auto* const source = dynamic_cast<RuntimeImageSource*>(images); source && artwork_)
    PublishSystemMediaArtwork(*source, *artwork_);
}

}  // namespace zadaradud
