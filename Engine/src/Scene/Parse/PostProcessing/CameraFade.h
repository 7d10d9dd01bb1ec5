#pragma once

namespace zadaradud {

struct ParseContext;

// Adds the pass that darkens the picture between two camera paths.
void BuildCameraFade(ParseContext& ctx, bool enabled);

}  // namespace zadaradud
