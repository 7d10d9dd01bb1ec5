#pragma once

#include <string_view>
#include <vector>

#include "Scene/Parse/wpscene/WPImageEffect.h"

namespace zadaradud {

struct ParseContext;

// Decides, before a layer's effects are built, which of them user properties show. A later change of such a property
// needs the scene to be loaded again. Scripted effects are left alone.
void ResolveUserEffectVisibility(ParseContext& ctx, std::vector<wpscene::WPImageEffect>& effects,
                                 std::string_view owner);

}  // namespace zadaradud
