#include "Scene/Parse/Shaders/TextureFormatCombo.h"

#include <string>

namespace zadaradud {

int ShaderFormatCode(const ImageHeader& header) {
  constexpr int kR8 = 9, kRg8 = 8;
  if (header.formatCode != 0) return header.formatCode;
  if (header.format == TextureFormat::R8) return kR8;
  return header.format == TextureFormat::Rg8 ? kRg8 : 0;
}

void shader::ApplyTextureFormatCombo(ShaderTextMap& combos, std::size_t slot, int format) {
  if (slot < kFormatComboSlots) combos["TEX" + std::to_string(slot) + "FORMAT"] = std::to_string(format);
}

}  // namespace zadaradud
