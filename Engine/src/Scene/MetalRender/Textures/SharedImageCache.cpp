#include "Scene/MetalRender/Textures/SharedImageCache.h"

namespace zadaradud::metal {

SharedImageCache& SharedImageCache::shared() {
  static SharedImageCache cache;
  return cache;
}

gpu::Ref<gpu::Texture> SharedImageCache::import(const SharedImageRequest& request) {
  if (!request.device || !request.slot) return nullptr;
  const std::shared_ptr<Entry> entry = entryFor(keyOf(request));
  std::lock_guard importing(entry->importing);
  auto texture = entry->texture.lock();
  if (texture && TextureHoldsImage(*texture, request.format, *request.slot)) return texture;
  texture = MakeImageTexture(*request.device, request.format, *request.slot, request.levelMaker.get());
  if (!texture) return nullptr;
  texture->setLabel(request.name);
  entry->texture = texture;
  return texture;
}

SharedImageCache::Key SharedImageCache::keyOf(const SharedImageRequest& request) {
  const Image::Slot& slot = *request.slot;
  Key key{request.device->id(),
          request.name,
          {std::int64_t(request.picture), std::int64_t(request.format.format), slot.width, slot.height, slot.depth,
           request.levelMaker != nullptr}};
  for (const ImageData& level : slot.levels)
    key.shape.insert(key.shape.end(), {level.width, level.height, level.pixels ? level.byteSize : -1});
  return key;
}

std::shared_ptr<SharedImageCache::Entry> SharedImageCache::entryFor(Key key) {
  std::lock_guard lock(mutex_);
  // New holders come through here alone, so an entry that only the table holds is nobody's.
  std::erase_if(entries_, [](const auto& each) {
    Entry& entry = *each.second;
    if (each.second.use_count() != 1) return false;
    std::lock_guard idle(entry.importing);
    return entry.texture.expired();
  });
  auto& entry = entries_[std::move(key)];
  if (!entry) entry = std::make_shared<Entry>();
  return entry;
}

}  // namespace zadaradud::metal
