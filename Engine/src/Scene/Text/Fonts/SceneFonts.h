// Scenes name eight common desktop fonts by keys such as "systemfont_arial". These find what is installed of them, or
// comes closest. Any thread.
#pragma once

#include <string_view>

#include "Scene/Text/Fonts/SystemFontFace.h"

namespace zadaradud {

inline constexpr std::string_view kSceneFontPrefix = "systemfont_";
inline constexpr std::string_view kDefaultSceneFont = "systemfont_arial";

bool IsSceneFontKey(std::string_view value);

// What is no key, or isn't installed, gives the default font. Empty only on a machine with next to no fonts.
SystemFontFace ResolveSceneFont(std::string_view value);

// Empty when the family is not installed.
SystemFontFace ResolveInstalledFamily(std::string_view family);

// Empty when no installed font has all of them.
SystemFontFace ResolveFontWith(std::u32string_view characters);

}  // namespace zadaradud
