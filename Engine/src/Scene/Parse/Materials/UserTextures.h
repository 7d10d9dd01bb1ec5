// Textures that the user chooses by a property, and artwork of the music that plays.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Project/RuntimeScalarValue.h"
#include "Scene/Parse/wpscene/WPMaterial.h"

namespace zadaradud {

class RuntimeImageSource;

// The texture that a property's value means: a file of the host, if it can be shown, or "sky" for "materials/sky.tex".
std::optional<std::string> TexturePropertyTextureName(const std::string& value);

// Empty for textures that the system supplies.
inline std::string_view UserTexturePropertyName(const wpscene::WPUserTexture& texture) {
  return texture.type.empty() ? std::string_view(texture.name) : std::string_view();
}

// Puts them in place of the material's own textures. Without properties those that follow one keep their texture;
// without an image source artwork has no stand-in. Both may be null.
void ApplySystemUserTextures(std::vector<std::string>& names, const std::vector<wpscene::WPUserTexture>& userTextures,
                             const PropertyMap* projectProperties, RuntimeImageSource* imageSource);

}  // namespace zadaradud
