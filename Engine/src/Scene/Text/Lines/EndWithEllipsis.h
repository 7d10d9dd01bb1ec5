#pragma once

#include <cstddef>
#include <functional>
#include <string_view>
#include <vector>

#include "Scene/Text/Lines/LineRun.h"

namespace zadaradud {

using LineShaper = std::function<std::vector<GlyphRun>(std::u32string_view text)>;

// As much of a line as fits the width together with an ellipsis; an empty line when not even that does. The line begins
// at `start` in its paragraph. A width of 0 is no limit.
LineRun EndWithEllipsis(const LineRun& line, std::u32string_view paragraph, std::size_t start, float width,
                        const LineShaper& shape);

}  // namespace zadaradud
