#include "Scene/Parse/Texts/FontFiles.h"

#include <utility>
#include <vector>

#include "Fs/VFS.h"
#include "Scene/Text/Fonts/SceneFonts.h"

namespace zadaradud {
namespace {

std::vector<std::string> PathsOf(std::string_view value) {
  std::string_view inAssets = value;
  for (const std::string_view prefix : {"/", "assets/"})
    if (inAssets.starts_with(prefix)) inAssets.remove_prefix(prefix.size());
  std::vector<std::string> paths{"/assets/" + std::string(inAssets)};
  if (value.starts_with('/') && value != paths.front()) paths.emplace_back(value);
  return paths;
}

}  // namespace

TextFont FontFiles::ResolveTextFont(std::string_view value) {
  const std::string font(value);
  const bool isKey = IsSceneFontKey(value);
  if (!value.empty() && !isKey)
    for (const std::string& path : PathsOf(value))
      if (SharedFontData data = Read(path))
        return {.font = font, .fontSource = "asset", .fontFamily = font, .fontPath = path, .fontData = std::move(data)};

  SystemFontFace face = ResolveSceneFont(value);
  const std::string family((isKey ? value : kDefaultSceneFont).substr(kSceneFontPrefix.size()));
  return {font, "system", family, std::move(face.path), std::move(face.faceName), face.fit};
}

const SharedFontData& FontFiles::EmojiFont() {
  constexpr char kPath[] = "/assets/fonts/TwemojiMozilla.ttf";
  if (!emojiFont_) emojiFont_ = vfs_.Locate(kPath) ? Read(kPath) : SharedFontData();
  return *emojiFont_;
}

SharedFontData FontFiles::Read(const std::string& path) {
  if (const SharedFontData* const known = Find(files_, path)) return *known;
  // A script can spell one path in any number of ways.
  if (files_.size() >= 16) std::erase_if(files_, [](const auto& known) { return !known.second.HasOtherHolders(); });
  const auto file = vfs_.Open(path);
  return file ? files_[path] = SharedFontData(file->ReadAllStr()) : SharedFontData();
}

}  // namespace zadaradud
