#include "Platform/Fonts/FontCatalogue.h"

#include <fontconfig/fontconfig.h>

#include <array>
#include <map>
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

Pattern RegularFaceOf(const char* family) {
  Pattern wanted(FcPatternCreate(), FcPatternDestroy);
  if (!wanted) return wanted;
  FcPatternAddString(wanted.get(), FC_FAMILY, Bytes(family));
  FcPatternAddInteger(wanted.get(), FC_WEIGHT, FC_WEIGHT_REGULAR);
  FcPatternAddInteger(wanted.get(), FC_SLANT, FC_SLANT_ROMAN);
  FcPatternAddInteger(wanted.get(), FC_WIDTH, FC_WIDTH_NORMAL);
  return wanted;
}

Pattern BestMatch(FcConfig& config, const Pattern& wanted) {
  FcResult result{};
  return {wanted ? FcFontMatch(&config, wanted.get(), &result) : nullptr, FcPatternDestroy};
}

std::optional<InstalledFont> Located(const Pattern& font) {
  const char* const path = TextOf(font, FC_FILE);
  if (!path) return std::nullopt;
  const char* const name = TextOf(font, FC_POSTSCRIPT_NAME);
  return InstalledFont{path, name ? name : ""};
}

// The configuration's substitutions are left out: all they add is families that would be refused.
std::optional<InstalledFont> Match(FcConfig& config, const std::string& family) {
  const Pattern font = BestMatch(config, RegularFaceOf(family.c_str()));
  return font && BelongsTo(font, family) ? Located(font) : std::nullopt;
}

std::optional<InstalledFont> Match(FcConfig& config, const std::u32string& characters) {
  const std::unique_ptr<FcCharSet, decltype(&FcCharSetDestroy)> needed(FcCharSetCreate(), FcCharSetDestroy);
  const Pattern wanted = RegularFaceOf("sans-serif");
  if (!needed || !wanted) return std::nullopt;
  for (const char32_t c : characters) FcCharSetAddChar(needed.get(), c);
  FcPatternAddCharSet(wanted.get(), FC_CHARSET, needed.get());
  FcConfigSubstitute(&config, wanted.get(), FcMatchPattern);
  FcDefaultSubstitute(wanted.get());

  const Pattern font = BestMatch(config, wanted);
  FcCharSet* present = nullptr;
  const bool known = font && FcPatternGetCharSet(font.get(), FC_CHARSET, 0, &present) == FcResultMatch;
  return known && FcCharSetIsSubset(needed.get(), present) ? Located(font) : std::nullopt;
}

// A configuration of our own, so that the program around the engine keeps the process-wide one to itself.
class Catalogue {
  static constexpr std::size_t kMostRemembered = 1000;

 public:
  std::optional<InstalledFont> find(const std::string& family) {
    return ask([&family](FcConfig& config) { return Match(config, family); });
  }

  // Texts ask for the same characters whenever they change, and fontconfig looks at every font each time.
  std::optional<InstalledFont> findWith(const std::u32string& characters) {
    return ask([&](FcConfig& config) {
      if (withCharacters_.size() > kMostRemembered) withCharacters_.clear();
      const auto [known, isNew] = withCharacters_.try_emplace(characters);
      if (isNew) known->second = Match(config, characters);
      return known->second;
    });
  }

 private:
  template <class Question>
  std::optional<InstalledFont> ask(const Question& question) {
    const std::lock_guard lock(mutex_);
    if (config_) {
      auto font = question(*config_);
      if (font || FcConfigUptoDate(config_.get())) return font;
    }
    withCharacters_.clear();
    config_.reset(FcInitLoadConfigAndFonts());
    return config_ ? question(*config_) : std::nullopt;
  }

  std::mutex mutex_;
  std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config_{nullptr, FcConfigDestroy};
  std::map<std::u32string, std::optional<InstalledFont>> withCharacters_;
};

Catalogue& TheCatalogue() {
  static Catalogue catalogue;
  return catalogue;
}

}  // namespace

std::optional<InstalledFont> findFamily(std::string_view family) {
  return family.empty() ? std::nullopt : TheCatalogue().find(std::string(family));
}

std::optional<InstalledFont> findFontWith(std::u32string_view characters) {
  return TheCatalogue().findWith(std::u32string(characters));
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
