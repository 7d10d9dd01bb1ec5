#include "Scene/Parse/Materials/UserTextures.h"

#include <cstddef>
#include <utility>

#include "Scene/Parse/Textures/LooseFile.h"
#include "Scene/Parse/Textures/RuntimeImageSource.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

std::optional<std::string> ChosenTexture(std::string_view property, const PropertyMap& properties) {
  const auto value = properties.find(std::string(property));
  if (value == properties.end() || value->second.kind != RuntimeScalarValue::Kind::Text) return std::nullopt;
  const std::string chosen = value->second.asString();
  std::optional<std::string> name = TexturePropertyTextureName(chosen);
  if (!name && chosen.starts_with('/'))
    ZLOG_ERROR("the picture \"%s\" cannot be read, so the wallpaper shows its own", chosen.c_str());
  return name;
}

}  // namespace

std::optional<std::string> TexturePropertyTextureName(const std::string& value) {
  constexpr std::string_view kFolder = "materials/", kExtension = ".tex";
  if (value.starts_with('/')) return HostLooseAssetIsReadable(value) ? std::optional(value) : std::nullopt;
  std::string_view name = value;
  if (name.size() > kExtension.size() && name.ends_with(kExtension)) name.remove_suffix(kExtension.size());
  if (name.starts_with(kFolder)) name.remove_prefix(kFolder.size());
  return name.empty() ? std::nullopt : std::optional(std::string(name));
}

void ApplySystemUserTextures(std::vector<std::string>& names, const std::vector<wpscene::WPUserTexture>& userTextures,
                             const PropertyMap* projectProperties, RuntimeImageSource* imageSource) {
  for (std::size_t slot = 0; slot < userTextures.size(); ++slot) {
    const wpscene::WPUserTexture& texture = userTextures[slot];
    std::optional<std::string> chosen;
    if (wpscene::IsSystemUserTexture(texture)) {
      const std::string own = slot < names.size() ? names[slot] : std::string();
      chosen = imageSource ? imageSource->BindCoverSlot(texture.name, own) : texture.name;
    } else if (const auto property = UserTexturePropertyName(texture); !property.empty() && projectProperties) {
      chosen = ChosenTexture(property, *projectProperties);
    }
    if (!chosen) continue;
    if (slot >= names.size()) names.resize(slot + 1);
    names[slot] = *std::move(chosen);
  }
}

}  // namespace zadaradud
