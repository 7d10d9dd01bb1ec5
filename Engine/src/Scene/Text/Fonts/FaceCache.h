// Keeps the fonts that were used last open, so that a text that changes opens none. Guarded by g_freetype_mutex.
#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "Scene/Text/Fonts/FontFace.h"

namespace zadaradud {

struct NamedFace {
  std::shared_ptr<FontFace> face;  // null for none
  std::string name;                // equal for the same glyphs, and only for them: atlases keep their cells by it
};

class FaceCache {
 public:
  // Of files, and as many of bytes. A page in many scripts needs a font for each.
  static constexpr std::size_t kMostFaces = 30;

  // The face of that PostScript name, or else the file's first.
  NamedFace Acquire(const std::string& path, const std::string& faceName);
  NamedFace Acquire(const SharedFontData& data);
  // Closes files that changed on the disk, and lets go of bytes that no scene has any more.
  void Purge();

 private:
  struct Entry {
    std::string path;
    long faceIndex = 0;
    std::string stamp;
    std::vector<std::string> faceNames;  // that were asked for
    NamedFace named;
  };

  // The one used last comes first.
  std::list<Entry> entries_;
  std::list<NamedFace> inMemory_;
};

FaceCache& SharedFaces();

}  // namespace zadaradud
