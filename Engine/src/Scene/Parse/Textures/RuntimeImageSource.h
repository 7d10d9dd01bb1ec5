// Where a scene's textures come from: pictures that are published while it runs, and behind them the wallpaper's files.
//
// Used at once by the thread that builds the scene, the render thread, and whoever publishes. Published images never
// change; a new publication takes the place of the old one. Names that begin with "$" belong to the system.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Scene/IImageParser.h"
#include "Scene/Image.h"
#include "Scene/Parse/Textures/PicturesAhead.h"
#include "Utils/StringMap.h"

namespace zadaradud {

// The artwork of the music that plays, and of what played before. One transparent pixel while there is none.
inline constexpr std::string_view kMediaThumbnail = "$mediaThumbnail";
inline constexpr std::string_view kMediaPreviousThumbnail = "$mediaPreviousThumbnail";

class RuntimeImageSource final : public IImageParser {
 public:
  // Without a parser there are only published images.
  explicit RuntimeImageSource(std::unique_ptr<IImageParser> textureParser);

  std::shared_ptr<Image> Parse(std::string_view name) override;
  ImageHeader ParseHeader(std::string_view name) override;
  std::string PictureStamp(std::string_view name) const override;
  void ReadAhead(std::vector<std::string> names) override;
  std::optional<std::uint64_t> PublishedRevision(std::string_view name) const override;
  void SetTextureSurfaceSize(std::uint32_t width, std::uint32_t height, double scale) override;
  void SetVariantCondition(VariantCondition condition) override;

  // Shows `look` the image when the name is parsed the next time, on the thread that asks for it. For whoever wants to
  // know something of a picture that is going to be drawn, and need not have it decoded twice.
  void LookAtNextParse(std::string_view name, std::function<void(const Image&)> look);

  void SetImage(std::string name, std::uint32_t width, std::uint32_t height, TextureFormat format, const void* pixels,
                std::size_t byteCount) override;
  bool MatchesImage(std::string_view name, std::uint32_t width, std::uint32_t height, TextureFormat format,
                    const void* pixels, std::size_t byteCount) const override;
  void RemoveImage(std::string_view name) override;

  // As SetImage for RGBA8 pixels, for the system's own names too. What kMediaThumbnail showed moves on to
  // kMediaPreviousThumbnail; one transparent pixel clears both.
  void SetRgbaImage(std::string_view name, std::uint32_t width, std::uint32_t height, const void* pixels,
                    std::size_t byteCount);

  // Sets a finished image for good. False when the name is taken or the image is empty.
  bool SetStaticImage(std::string name, std::shared_ptr<Image> image);
  bool HasStaticImage(std::string_view name) const;

  // The texture that a material reads for artwork: the slot, or a name that also shows the wallpaper's own picture
  // while the slot is empty.
  std::string BindCoverSlot(std::string_view slot, std::string_view picturePath);

  // Changes whenever a name comes or goes.
  std::uint64_t nameGeneration() const { return nameGeneration_; }

  // One transparent pixel, the same for every scene.
  static std::shared_ptr<Image> UnboundTextureImage();

 private:
  // A picture of the wallpaper that a cover slot shows while it holds no artwork.
  struct StandIn {
    std::string slot;
    std::string picturePath;
    ImageHeader header;
    std::shared_ptr<Image> picture;  // null until decoded
    bool pictureFailed = false;      // don't try again
  };

  struct Resolution {
    bool found = false;
    std::shared_ptr<Image> image;
    std::optional<std::string> coverPicturePath;  // still to be decoded
  };

  std::optional<std::shared_ptr<Image>> TakeReadAhead(std::string_view name);
  std::shared_ptr<Image> Read(std::string_view name);
  Resolution Resolve(std::string_view name) const;
  std::optional<ImageHeader> HeaderWeHold(std::string_view name) const;
  std::optional<ImageHeader> ReadStandInHeader(std::string_view picturePath);
  std::shared_ptr<Image> DecodeStandInPicture(std::string_view coverKey, const std::string& picturePath);

  // These expect the caller to hold the mutex.
  std::shared_ptr<Image> ShownByLocked(const StandIn& standIn) const;
  std::pair<std::shared_ptr<Image>, std::uint64_t> MakeImageLocked(std::string_view name, std::uint32_t width,
                                                                   std::uint32_t height, const void* pixels,
                                                                   std::size_t byteCount, TextureFormat format);
  void PublishLocked(std::string name, std::shared_ptr<Image> image, std::uint64_t stamp);

  mutable std::mutex mutex_;  // guards what follows; never held while the parser reads
  std::uint64_t revisionCounter_ = 0;
  const std::unique_ptr<IImageParser> textureParser_;
  StringMap<std::shared_ptr<Image>> publishedImages_;
  StringMap<std::shared_ptr<Image>> staticImages_;
  StringMap<StandIn> coverBindings_;  // by slot, "|" and picture path
  StringMap<std::uint64_t> revisionStamps_;
  StringMap<std::vector<std::function<void(const Image&)>>> onlookers_;
  std::atomic<std::uint64_t> nameGeneration_ = 0;
  std::shared_ptr<PicturesAhead> ahead_;  // last, for its threads read through all of the above; null most of the time
};

}  // namespace zadaradud
