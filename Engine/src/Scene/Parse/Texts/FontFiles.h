// The font files of one scene. Each is read once, so that layers in the same font share their atlases. Used by the
// thread that owns the scene.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Scene/Text/TextLayerState.h"
#include "Utils/StringMap.h"

namespace zadaradud {

namespace fs {
class VFS;
}

class FontFiles {
 public:
  explicit FontFiles(const fs::VFS& vfs) : vfs_(vfs) {}

  // A file of the wallpaper; for a key such as "systemfont_arial", or a file that can't be read, an installed font.
  TextFont ResolveTextFont(std::string_view value);

  // None unless the wallpaper brings one.
  const SharedFontData& EmojiFont();

 private:
  SharedFontData Read(const std::string& path);

  const fs::VFS& vfs_;
  StringMap<SharedFontData> files_;
  std::optional<SharedFontData> emojiFont_;
};

}  // namespace zadaradud
