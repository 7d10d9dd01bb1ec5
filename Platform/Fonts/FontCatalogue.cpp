#include "Platform/Fonts/FontCatalogue.h"

#include <fontconfig/fontconfig.h>

#include <array>
#include <memory>
#include <mutex>

namespace fonts {
namespace {

struct StandIns {
  const char* family;
  std::array<const char*, 3> others;
};

constexpr StandIns kStandIns[] = {
    {"Arial", {"Liberation Sans", "Arimo", "DejaVu Sans"}},
    {"Helvetica", {"Liberation Sans", "Arimo", "DejaVu Sans"}},
    {"Microsoft Sans Serif", {"Liberation Sans", "Arimo", "DejaVu Sans"}},
    {"Times", {"Liberation Serif", "DejaVu Serif"}},
    {"Andale Mono", {"Liberation Mono", "DejaVu Sans Mono"}},
    {"Charter", {"Caladea", "Charis SIL"}},
    {"Comic Sans MS", {"Comic Neue"}},
    {"Verdana", {"DejaVu Sans"}},
    {"Arial Unicode MS", {"DejaVu Sans"}},
    {"Apple Color Emoji", {"Noto Color Emoji"}},
    {"Apple Symbols", {"Symbola", "DejaVu Sans"}},
    {"PingFang SC", {"Noto Sans CJK SC", "WenQuanYi Micro Hei"}},
    {"Apple SD Gothic Neo", {"Noto Sans CJK KR", "WenQuanYi Micro Hei"}},
};

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

const FcChar8* Bytes(const char* text) { return reinterpret_cast<const FcChar8*>(text); }

bool SameName(const char* a, const char* b) { return FcStrCmpIgnoreCase(Bytes(a), Bytes(b)) == 0; }

// Null past the last value of the property.
const char* TextOf(const Pattern& font, const char* property, int index = 0) {
  FcChar8* text = nullptr;
  const bool found = FcPatternGetString(font.get(), property, index, &text) == FcResultMatch;
  return found ? reinterpret_cast<const char*>(text) : nullptr;
}

bool BelongsTo(const Pattern& font, const std::string& family) {
  for (int i = 0; const char* const name = TextOf(font, FC_FAMILY, i); ++i)
    if (SameName(name, family.c_str())) return true;
  return false;
}

// The configuration's substitutions are left out: all they add is families that would be refused.
std::optional<InstalledFont> Match(FcConfig& config, const std::string& family) {
  const Pattern wanted(FcPatternCreate(), FcPatternDestroy);
  if (!wanted) return std::nullopt;
  FcPatternAddString(wanted.get(), FC_FAMILY, Bytes(family.c_str()));
  FcPatternAddInteger(wanted.get(), FC_WEIGHT, FC_WEIGHT_REGULAR);
  FcPatternAddInteger(wanted.get(), FC_SLANT, FC_SLANT_ROMAN);
  FcPatternAddInteger(wanted.get(), FC_WIDTH, FC_WIDTH_NORMAL);

  FcResult result{};
  const Pattern font(FcFontMatch(&config, wanted.get(), &result), FcPatternDestroy);
  const char* const path = font && BelongsTo(font, family) ? TextOf(font, FC_FILE) : nullptr;
  if (!path) return std::nullopt;
  const char* const name = TextOf(font, FC_POSTSCRIPT_NAME);
  return InstalledFont{path, name ? name : ""};
}

// A configuration of our own, so that the program around the engine keeps the process-wide one to itself.
class Catalogue {
 public:
  std::optional<InstalledFont> find(const std::string& family) {
    const std::lock_guard lock(mutex_);
    if (config_) {
      auto font = Match(*config_, family);
      if (font || FcConfigUptoDate(config_.get())) return font;
    }
    config_.reset(FcInitLoadConfigAndFonts());
    return config_ ? Match(*config_, family) : std::nullopt;
  }

 private:
  std::mutex mutex_;
  std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config_{nullptr, FcConfigDestroy};
};

}  // namespace

std::optional<InstalledFont> findFamily(std::string_view family) {
  static Catalogue catalogue;
  return family.empty() ? std::nullopt : catalogue.find(std::string(family));
}

std::optional<InstalledFont> findFamilyOrStandIn(std::string_view family) {
  if (auto font = findFamily(family)) return font;
  const std::string name(family);
  for (const StandIns& row : kStandIns) {
    if (!SameName(row.family, name.c_str())) continue;
    for (const char* other : row.others)
      if (auto font = other ? findFamily(other) : std::nullopt) return font;
  }
  return std::nullopt;
}

}  // namespace fonts
