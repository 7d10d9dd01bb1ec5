#pragma once

#include <memory>

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
struct BloomBindings;
struct ParseContext;

// Lets the settings of bloom follow user properties and scripts. Null for a scene without a runtime context.
std::shared_ptr<BloomBindings> BindBloomSettings(ParseContext& ctx, const wpscene::WPSceneGeneral& general);

// Appends the bloom to the scene's post-processing; in high dynamic range also what brings the picture to the output
// without bloom. False when there is nothing to add or it can't be made. What it throws leaves the scene as it was.
bool BuildBloom(ParseContext& ctx, const wpscene::WPSceneGeneral& general, bool wanted,
                const std::shared_ptr<BloomBindings>& bindings);

}  // namespace zadaradud
