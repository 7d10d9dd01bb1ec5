#pragma once

#include <cstddef>
#include <functional>
#include <string_view>
#include <vector>

#include "Scene/Text/Lines/LineRun.h"

namespace zadaradud {

using LineShaper = std::function<std::vector<GlyphRun>(std::u32string_view text)>;

// As many clusters of a line as fit the width together with an ellipsis; an empty line when not even that does. The
// line has the text from `start` on. A width of 0 is no limit.
LineRun EndWithEllipsis(const LineRun& line, std::u32string_view text, std::size_t start, float width,
                        const LineShaper& shape);

}  // namespace zadaradud
