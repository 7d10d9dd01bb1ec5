#pragma once

#include <cstdint>

namespace zadaradud {

// Paint programs leave black or white behind pixels that can't be seen, and it would show as a rim around what is cut
// out wherever the picture is drawn larger or smaller. Beside pixels that can be seen it becomes their colour.
void ColourUnseenEdges(std::uint8_t* rgba, std::int32_t width, std::int32_t height);

}  // namespace zadaradud
