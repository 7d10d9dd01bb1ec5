// Effects that the engine itself appends to a layer's own.
#pragma once

#include <cstdint>
#include <optional>

#include "Scene/Parse/wpscene/WPImageEffect.h"

namespace zadaradud {

namespace fs {
class VFS;
}

// The "colorBlendMode" that adds light: the layer's own material does that.
inline constexpr std::int32_t kAdditiveBlending = 31;
// Any other has to see what lies behind the layer; 0 stands for none.
inline bool NeedsColorBlendEffect(std::int32_t mode) { return mode != 0 && mode != kAdditiveBlending; }

// Blends the layer with what lies behind it, by the number of an object's "colorBlendMode". Nothing when the material
// for it is missing; the log says so.
std::optional<wpscene::WPImageEffect> MakeColorBlendEffect(const fs::VFS& vfs, std::int32_t mode);

// Draws the scene's fog over the layer, for a layer whose own materials leave that out. Nothing, and no word of it,
// without a material for it.
std::optional<wpscene::WPImageEffect> MakeFogCompositeEffect(const fs::VFS& vfs);

wpscene::WPImageEffect EffectOfMaterial(wpscene::WPMaterial material);

}  // namespace zadaradud
