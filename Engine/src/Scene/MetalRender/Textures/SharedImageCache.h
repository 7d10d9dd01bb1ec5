#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Scene/MetalRender/Textures/ImageTexture.h"

namespace zadaradud::metal {

// One picture of an image, wanted as a texture.
struct SharedImageRequest {
  gpu::Ref<gpu::Device> device;
  std::string name;           // of the image
  std::uint64_t picture = 0;  // which one of it
  ImagePixelFormat format;
  const Image::Slot* slot = nullptr;
  gpu::Ref<gpu::Queue> levelMaker;  // makes the smaller levels that the picture lacks; none: it goes without
};

// The textures of picture files, one for all renderers of the process that show the same picture. It keeps none of them
// alive. A texture is given again only while it holds the picture byte for byte, so a file may change under its name.
class SharedImageCache {
 public:
  static SharedImageCache& shared();

  // Any thread. None when the picture cannot become a texture. Different pictures are imported side by side.
  gpu::Ref<gpu::Texture> import(const SharedImageRequest& request);

 private:
  struct Key {
    std::uint64_t device;
    std::string name;
    std::vector<std::int64_t> shape;  // picture, format and sizes
    auto operator<=>(const Key&) const = default;
  };
  struct Entry {
    std::mutex importing;  // guards the texture
    std::weak_ptr<gpu::Texture> texture;
  };

  static Key keyOf(const SharedImageRequest& request);
  std::shared_ptr<Entry> entryFor(Key key);

  std::mutex mutex_;  // guards the table, and is never held while a picture is imported
  std::map<Key, std::shared_ptr<Entry>> entries_;
};

}  // namespace zadaradud::metal
