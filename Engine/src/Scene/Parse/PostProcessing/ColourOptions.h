#pragma once

namespace zadaradud {

struct ParseContext;
struct WeUserOptions;

// Adds the pass that draws the user's own colour sliders and colour lookup table, when they change anything. Without
// its material the picture stays as the scene draws it.
void AddColourOptions(ParseContext& ctx, const WeUserOptions& options);

}  // namespace zadaradud
