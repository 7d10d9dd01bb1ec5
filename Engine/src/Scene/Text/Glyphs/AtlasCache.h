// The atlases that were used last, shared by all layers of all scenes. Guarded by g_freetype_mutex.
#pragma once

#include <list>
#include <string>
#include <string_view>
#include <utility>

#include "Scene/Text/Glyphs/GlyphAtlas.h"

namespace zadaradud {

class AtlasCache {
 public:
  static constexpr std::size_t kMostAtlases = 16;

  // Made when there is none of the name. Good until the next call.
  GlyphAtlas& For(std::string_view name, bool distanceField);

 private:
  std::list<std::pair<std::string, GlyphAtlas>> atlases_;  // the one used last comes first
};

AtlasCache& SharedAtlases();

}  // namespace zadaradud
