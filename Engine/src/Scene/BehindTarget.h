#pragma once

#include <string_view>

namespace zadaradud {

// As materials name it: whatever lies behind the layer that reads it, where that layer is drawn. This is the scene's
// picture, or that of the composition around the layer.
inline constexpr std::string_view kBehindTarget = "_rt_behind";

}  // namespace zadaradud
