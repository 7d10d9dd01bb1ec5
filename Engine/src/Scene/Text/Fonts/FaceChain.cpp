#include "Scene/Text/Fonts/FaceChain.h"

#include <algorithm>
#include <iterator>
#include <string_view>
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

}  // namespace

FaceChain::FaceChain(const TextLayerState& state)
    : size_(UsablePointSize(state.pointSize)), emojiFontData_(state.emojiFontData) {
  SharedFaces().Purge();
  const bool own = state.fontData ? Hold(SharedFaces().Acquire(state.fontData), 1)
                                  : HoldPrimary({state.fontPath, state.fontFaceName, state.fontFit});
  if (!own && !HoldPrimary(ResolveSceneFont(state.font))) HoldPrimary(ResolveSceneFont(kDefaultSceneFont));
}

// A face that the chain has already keeps the size that it was given first.
bool FaceChain::Hold(NamedFace named, float sizeScale, bool noCjk) {
  const float pointSize = size_ * sizeScale;
  if (!named.face || std::ranges::find(links_, named.face, &Link::face) != links_.end() ||
      !named.face->SetFaceSize(pointSize))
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

std::optional<std::uint8_t> FaceChain::FaceFor(char32_t codePoint) {
  for (std::uint8_t index = 0;; ++index) {
    while (index == links_.size()) {
      if (fallbacksTried_ == std::size(kFallbackChain)) return std::nullopt;
      AddNextFallback();
    }
    const Link& link = links_[index];
    if (!(link.noCjk && IsCjk(codePoint)) && link.face->Covers(codePoint)) return index;
  }
}

}  // namespace zadaradud
