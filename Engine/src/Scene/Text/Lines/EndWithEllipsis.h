#pragma once

#include <cstddef>
#include <string_view>

#include "Scene/Text/Lines/BreakLines.h"

namespace zadaradud {

// As much of a line as fits the width together with an ellipsis; an empty line when not even that does. The line begins
// at `start` in its paragraph. A width of 0 is no limit.
LineRun EndWithEllipsis(const LineRun& line, std::u32string_view paragraph, std::size_t start, float width,
                        const ParagraphShaper& shape);

}  // namespace zadaradud
