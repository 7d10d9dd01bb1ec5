// Breaks a text into lines: at line feeds, and at the last blank before a glyph that would cross the width. Knows no
// fonts.
#pragma once

#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "Scene/Text/Lines/LineRun.h"

namespace zadaradud {

struct TextLimits;

using ParagraphShaper = std::function<std::vector<GlyphRun>(std::u32string_view paragraph)>;

// At least one line, also of an empty text. A line feed at the very end opens none.
std::vector<LineRun> BreakLines(std::string_view text, const TextLimits& limits, const ParagraphShaper& shape);

// Widens the blanks of wrapped lines until the lines have the width.
void JustifyWrappedLines(std::span<LineRun> lines, float width);

}  // namespace zadaradud
