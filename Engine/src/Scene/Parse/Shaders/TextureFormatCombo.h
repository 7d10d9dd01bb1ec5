// How a shader learns what the texels of its textures mean: "TEX0FORMAT" to "TEX9FORMAT".
#pragma once

#include <cstddef>

#include "Scene/Image.h"
#include "Shader/WPShaderInfo.h"

namespace zadaradud {

inline constexpr std::size_t kFormatComboSlots = 10;

// The format code of the texture's file; pictures that have none are told by how they are stored.
int ShaderFormatCode(const ImageHeader& header);

namespace shader {

// Does nothing for the slots that have no such combo.
void ApplyTextureFormatCombo(ShaderTextMap& combos, std::size_t slot, int format);

}  // namespace shader
}  // namespace zadaradud
