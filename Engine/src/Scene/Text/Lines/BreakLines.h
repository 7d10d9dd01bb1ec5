// Breaks a text into lines: at line feeds, and at the last blank before a cluster that would cross the width, as it is
// read. Knows no fonts.
#pragma once

#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "Scene/Text/Lines/LineRun.h"

namespace zadaradud {

struct TextLimits;

// Gives the glyphs of a text in the order in which they are read. Its paragraph may run from the right.
using ParagraphShaper = std::function<std::vector<GlyphRun>(std::u32string_view text, bool fromRight)>;

// At least one line, also of an empty text, and each in the order in which it is drawn. A line feed at the very end
// opens none.
std::vector<LineRun> BreakLines(std::string_view text, const TextLimits& limits, const ParagraphShaper& shape);

// Widens the blanks of wrapped lines until the lines have the width.
void JustifyWrappedLines(std::span<LineRun> lines, float width);

}  // namespace zadaradud
