#pragma once

#include <memory>

namespace zadaradud {

struct LazyParseInputs;
struct ParseContext;

// What the build leaves for materials that are loaded again when the scene's shadows change. Made once per build.
std::shared_ptr<LazyParseInputs> ShadowParseInputs(ParseContext& ctx);

}  // namespace zadaradud
