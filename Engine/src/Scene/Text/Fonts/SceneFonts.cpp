#include "Scene/Text/Fonts/SceneFonts.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include "Platform/Fonts/FontCatalogue.h"
#include "Scene/Text/Fonts/FamilyCache.h"

namespace zadaradud {
namespace {

struct SceneFont {
  std::string_view key;
  std::string_view family;
  SystemFontFit fit;
};

using Metrics = SystemFontFit::Metrics;

constexpr SceneFont kSceneFonts[] = {
    {kDefaultSceneFont, "Arial", {}},
    {"systemfont_calibri", "PT Sans", {0.93f, Metrics{2048, 1536, 512, 452}}},
    {"systemfont_cambria", "Charter", {0.996f, Metrics{2048, 1946, 455, 0}}},
    {"systemfont_comicsans", "Comic Sans MS", {}},
    {"systemfont_consolas", "Andale Mono", {0.916f, Metrics{2048, 1521, 526, 351}}},
    {"systemfont_sansserif", "Microsoft Sans Serif", {}},
    {"systemfont_segoe", "PT Sans", {0.987f, Metrics{2048, 2210, 514, 0}}},
    {"systemfont_verdana", "Verdana", {}},
};

const SceneFont* FindSceneFont(std::string_view value) {
  const SceneFont* const row = std::ranges::find(kSceneFonts, value, &SceneFont::key);
  return row == std::end(kSceneFonts) ? nullptr : row;
}

}  // namespace

bool IsSceneFontKey(std::string_view value) { return FindSceneFont(value) != nullptr; }

SystemFontFace ResolveSceneFont(std::string_view value) {
  for (const SceneFont* row : {FindSceneFont(value), FindSceneFont(kDefaultSceneFont)}) {
    if (!row) continue;
    SystemFontFace face = ResolveInstalledFamily(row->family);
    face.fit = row->fit;
    if (!face.path.empty()) return face;
  }
  for (const char* family : {"Helvetica", "Times"})
    if (SystemFontFace face = ResolveInstalledFamily(family); !face.path.empty()) return face;
  return {};
}

SystemFontFace ResolveInstalledFamily(std::string_view family) { return InstalledFamilies().LookUpFamily(family); }

SystemFontFace ResolveFontWith(std::u32string_view characters) {
  std::optional<fonts::InstalledFont> font = fonts::findFontWith(characters);
  return font ? SystemFontFace{std::move(font->path), std::move(font->postScriptName)} : SystemFontFace{};
}

}  // namespace zadaradud
