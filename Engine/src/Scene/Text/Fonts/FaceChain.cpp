#include "Scene/Text/Fonts/FaceChain.h"

#include <freetype/freetype.h>
#include <hb.h>

#include <algorithm>
#include <iterator>
#include <limits>
#include <utility>

#include "Scene/Text/Fonts/PointSize.h"
#include "Scene/Text/Fonts/SceneFonts.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {
namespace {

struct Fallback {
  enum Kind { SceneFont, InstalledFamily, PackagedEmoji };

  Kind kind;
  std::string_view name;
  bool noCjk = false;
};

constexpr Fallback kFallbackChain[] = {
    {Fallback::SceneFont, kDefaultSceneFont},           {Fallback::InstalledFamily, "Apple Color Emoji"},
    {Fallback::SceneFont, "systemfont_segoe"},          {Fallback::PackagedEmoji, {}},
    {Fallback::InstalledFamily, "Apple Symbols", true}, {Fallback::InstalledFamily, "PingFang SC"},
    {Fallback::InstalledFamily, "Apple SD Gothic Neo"}, {Fallback::InstalledFamily, "Arial Unicode MS"},
};

bool IsCjk(char32_t c) {
  return (c >= 0x3000 && c <= 0x303F) || (c >= 0x4E00 && c <= 0x9FFF) || (c >= 0xFF00 && c <= 0xFFEF);
}

constexpr char32_t kAsksForColour = 0xFE0F;
constexpr std::u32string_view kAskForALook = U"\uFE0E\uFE0F";

// Characters that people know in colour.
bool IsEmoji(char32_t c) {
  constexpr std::u32string_view kBelowTheOthers = U"⌚⌛⏩⏪⏫⏬⏰⏳◽◾☔☕♈♉♊♋♌♍♎♏♐♑♒♓♿⚓⚡⚪⚫⚽⚾⛄⛅⛎⛔⛪⛲⛳⛵⛺⛽✅✊✋✨❌❎❓❔❕❗➕➖➗➰➿⬛⬜⭐⭕";
  return (c >= 0x1F000 && c <= 0x1FAFF) || kBelowTheOthers.find(c) != kBelowTheOthers.npos;
}

// Joiners, selectors, marks of direction and the like only tell others how to look, and need no glyph.
bool IsUnseen(char32_t c) {
  constexpr std::pair<char32_t, char32_t> kUnseen[] = {
      {0xAD, 0xAD},     {0x34F, 0x34F},   {0x61C, 0x61C},   {0x180B, 0x180F}, {0x200B, 0x200F},
      {0x202A, 0x202E}, {0x2060, 0x206F}, {0xFE00, 0xFE0F}, {0xFEFF, 0xFEFF}, {0xE0000, 0xE0FFF}};
  return std::ranges::any_of(kUnseen, [c](const auto& range) { return c >= range.first && c <= range.second; });
}

// Of each letter and its accents one character, and of each Korean syllable, where there is one: HarfBuzz draws those
// first.
std::u32string Composed(std::u32string_view cluster) {
  std::u32string composed;
  for (const char32_t c : cluster) {
    hb_codepoint_t both = 0;
    if (IsUnseen(c)) continue;
    if (!composed.empty() && hb_unicode_compose(hb_unicode_funcs_get_default(), composed.back(), c, &both))
      composed.back() = both;
    else
      composed += c;
  }
  return composed;
}

bool CoversAll(const FontFace& face, std::u32string_view text) {
  return std::ranges::all_of(text, [&face](char32_t c) { return IsUnseen(c) || face.Covers(c); });
}

}  // namespace

FaceChain::FaceChain(const TextLayerState& state)
    : size_(UsablePointSize(state.pointSize)), emojiFontData_(state.emojiFontData), bringsFont_(state.fontData) {
  SharedFaces().Purge();
  const bool own = state.fontData ? Hold(SharedFaces().Acquire(state.fontData), 1)
                                  : HoldPrimary({state.fontPath, state.fontFaceName, state.fontFit});
  if (!own && !HoldPrimary(ResolveSceneFont(state.font))) HoldPrimary(ResolveSceneFont(kDefaultSceneFont));
}

// A face that the chain has already keeps the size that it was given first.
bool FaceChain::Hold(NamedFace named, float sizeScale, bool noCjk) {
  const float pointSize = size_ * sizeScale;
  if (!named.face || std::ranges::find(links_, named.face, &Link::face) != links_.end() ||
      links_.size() > std::numeric_limits<std::uint8_t>::max() || !named.face->SetFaceSize(pointSize))
    return false;
  links_.push_back({named.face, std::move(named.name), pointSize, named.face->BitmapScale(), noCjk});
  return true;
}

bool FaceChain::HoldPrimary(const SystemFontFace& font) {
  if (!Hold(SharedFaces().Acquire(font.path, font.faceName), font.fit.sizeScale)) return false;
  fit_ = font.fit;
  return true;
}

void FaceChain::AddNextFallback() {
  const Fallback& row = kFallbackChain[fallbacksTried_++];
  if (row.kind == Fallback::PackagedEmoji) {
    Hold(SharedFaces().Acquire(emojiFontData_), 1);
    return;
  }
  const SystemFontFace font =
      row.kind == Fallback::SceneFont ? ResolveSceneFont(row.name) : ResolveInstalledFamily(row.name);
  Hold(SharedFaces().Acquire(font.path, font.faceName), font.fit.sizeScale, row.noCjk);
}

template <class Fits>
std::optional<std::uint8_t> FaceChain::FirstThat(const Fits& fits) {
  for (std::size_t index = 0;; ++index) {
    while (index == links_.size()) {
      if (fallbacksTried_ == std::size(kFallbackChain)) return std::nullopt;
      AddNextFallback();
    }
    if (fits(links_[index])) return static_cast<std::uint8_t>(index);
  }
}

std::optional<std::uint8_t> FaceChain::FaceFor(std::u32string_view cluster) {
  const std::u32string composed = Composed(cluster);
  const auto has = [&](const Link& link) {
    return !(link.noCjk && IsCjk(cluster.front())) &&
           (CoversAll(*link.face, composed) || CoversAll(*link.face, cluster));
  };
  std::optional<std::uint8_t> found;
  const std::size_t asks = cluster.find_first_of(kAskForALook);
  if (asks != cluster.npos || (!bringsFont_ && IsEmoji(cluster.front()))) {
    const bool coloured = asks == cluster.npos || cluster[asks] == kAsksForColour;
    found = FirstThat([&](const Link& link) { return FT_HAS_COLOR(link.face->freeType()) == coloured && has(link); });
  }
  if (!found) found = FirstThat(has);
  if (!found) {
    const SystemFontFace font = ResolveFontWith(composed);
    if (Hold(SharedFaces().Acquire(font.path, font.faceName), 1)) found = FirstThat(has);
  }
  return found || cluster.size() == 1 ? found : FaceFor(cluster.substr(0, 1));
}

}  // namespace zadaradud
