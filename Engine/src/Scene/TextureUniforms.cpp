#include "Scene/TextureUniforms.h"

#include <array>

namespace zadaradud {

const TextureUniformNames& TextureUniforms(std::size_t slot) {
  static const auto all = [] {
    std::array<TextureUniformNames, kTextureSlots> names;
    for (std::size_t i = 0; i < names.size(); ++i) {
      const std::string texture = "g_Texture" + std::to_string(i);
      names[i] = {texture + "Resolution", texture + "MipMapInfo", texture + "Texel", texture + "Rotation",
                  texture + "Translation"};
    }
    return names;
  }();
  return all[slot];
}

}  // namespace zadaradud
