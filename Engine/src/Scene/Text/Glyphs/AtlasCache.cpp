#include "Scene/Text/Glyphs/AtlasCache.h"

#include <algorithm>

namespace zadaradud {

GlyphAtlas& AtlasCache::For(std::string_view name, bool distanceField) {
  const auto known = std::ranges::find_if(atlases_, [name](const auto& named) { return named.first == name; });
  if (known != atlases_.end()) {
    atlases_.splice(atlases_.begin(), atlases_, known);
  } else {
    if (atlases_.size() >= kMostAtlases) atlases_.pop_back();
    atlases_.emplace_front(name, distanceField);
  }
  return atlases_.front().second;
}

AtlasCache& SharedAtlases() {
  static AtlasCache cache;
  return cache;
}

}  // namespace zadaradud
