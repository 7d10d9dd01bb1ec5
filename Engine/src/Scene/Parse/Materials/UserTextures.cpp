#include "Scene/Parse/Materials/UserTextures.h"

#include <cstddef>
#include <utility>

#include "Scene/Parse/Textures/LooseFile.h"
#include "Scene/Parse/Textures/MeasurePicture.h"
#include "Scene/Parse/Textures/RuntimeImageSource.h"
#include "Utils/Log.h"
#include "Video/VideoTextureSource.h"

namespace zadaradud {
namespace {

// A clip that does not play would stop the whole wallpaper, and a file without a picture would leave a hole in it.
bool CanBeShown(const std::string& path, std::string& reason) {
  const auto file = ResolveLooseFile(nullptr, path);
  if (!file) return false;
  if (file->isVideo) {
    const auto clip = video::CreateVideoTextureSourceForFile(path, &reason);
    return clip && clip->prime(&reason);
  }
  const auto stream = OpenLooseFile(nullptr, *file);
  return stream && MeasurePicture(*stream).width > 0;
}

std::optional<std::string> ChosenTexture(std::string_view property, const PropertyMap& properties) {
  const auto value = properties.find(std::string(property));
  if (value == properties.end() || value->second.kind != RuntimeScalarValue::Kind::Text) return std::nullopt;
  const std::string chosen = value->second.asString();
  std::optional<std::string> name = TexturePropertyTextureName(chosen);
  if (!chosen.starts_with('/')) return name;
  std::string reason = "it cannot be read";
  if (name && CanBeShown(*name, reason)) return name;
  ZLOG_ERROR("the wallpaper shows its own picture in place of \"%s\": %s", chosen.c_str(), reason.c_str());
  return std::nullopt;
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
