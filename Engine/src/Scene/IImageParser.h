#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Scene/Image.h"

namespace zadaradud {

// Where textures come from by name. A reader logs by itself why a texture is not available.
class IImageParser {
 public:
  // Whether a texture variant applies: the name of a user property and the value it must have (may be empty).
  using VariantCondition = std::function<bool(std::string_view name, std::string_view value)>;

  virtual ~IImageParser() = default;
  virtual std::shared_ptr<Image> Parse(std::string_view name) = 0;  // null when it cannot be read
  virtual ImageHeader ParseHeader(std::string_view name) = 0;

  // Equal as long as Parse() would give the same picture: it is made of all that the picture depends on, without
  // decoding it. Empty when nobody can tell, and never equal then.
  virtual std::string PictureStamp(std::string_view) const { return {}; }

  // Begins to read pictures that will be parsed soon, in this order, beside whatever the caller does. What an earlier
  // call began ends, so that no names end it all.
  virtual void ReadAhead(std::vector<std::string>) {}

  // Of a picture that is published while the scene runs: changes with every publication; 0 is never taken as known.
  // None for pictures that stay as they are.
  virtual std::optional<std::uint64_t> PublishedRevision(std::string_view) const { return std::nullopt; }

  // Publishes a copy of RGBA8 or R8 pixels. Does nothing when the name is reserved or the sizes don't agree, and in a
  // reader of files.
  virtual void SetImage(std::string, std::uint32_t /*width*/, std::uint32_t /*height*/, TextureFormat,
                        const void* /*pixels*/, std::size_t /*byteCount*/) {}
  // Whether exactly these pixels are published under the name already, so that nothing need be done.
  virtual bool MatchesImage(std::string_view, std::uint32_t /*width*/, std::uint32_t /*height*/, TextureFormat,
                            const void* /*pixels*/, std::size_t /*byteCount*/) const {
    return false;
  }
  virtual void RemoveImage(std::string_view) {}  // that was published; the system's own stay

  // Lets readers leave out mip levels that are larger than the surface can show. `scale` is the size at which the scene
  // is drawn, over its own: as much of a picture stays, so that one which shows only in part is as sharp as the others.
  virtual void SetTextureSurfaceSize(std::uint32_t width, std::uint32_t height, double scale = 0) {
    surfaceSize = width != 0 && height != 0 ? std::max(width, height) : 0;
    sceneScale = scale;
  }
  virtual void SetVariantCondition(VariantCondition condition) { variantCondition = std::move(condition); }

 protected:
  std::uint64_t surfaceSize = 0;  // 0: leave out nothing
  double sceneScale = 0;
  VariantCondition variantCondition;
};

}  // namespace zadaradud
