// What shaders call the facts about the texture in one of their slots.
#pragma once

#include <cstddef>
#include <string>

namespace zadaradud {

inline constexpr std::size_t kTextureSlots = 13;

struct TextureUniformNames {
  std::string resolution, mipMapInfo, texel, rotation, translation;
};
const TextureUniformNames& TextureUniforms(std::size_t slot);

}  // namespace zadaradud
