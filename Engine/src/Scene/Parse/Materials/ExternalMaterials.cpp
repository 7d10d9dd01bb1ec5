#include "Scene/Parse/Materials/ExternalMaterials.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>

#include "Fs/VFS.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

using nlohmann::json;

// Asks first whether the file is there: whoever builds the object reports what is missing.
std::optional<json> ReadDocument(const fs::VFS& vfs, const json& path) {
  json document;
  if (!path.is_string()) return std::nullopt;
  const std::string& name = path.get_ref<const std::string&>();
  if (!vfs.Locate("/assets/" + name) || !wpscene::ReadAssetJson(vfs, name, document) || !document.is_object())
    return std::nullopt;
  return document;
}

}  // namespace

json WithExternalMaterials(const json& objects, const fs::VFS& vfs) {
  json copy = objects;
  for (json& object : copy) {
    if (!object.is_object()) continue;
    std::optional<json> model = ReadDocument(vfs, wpscene::Member(object, "image"));
    if (!model) continue;
    json external = json::array();
    if (std::optional<json> material = ReadDocument(vfs, wpscene::Member(*model, "material")))
      external.push_back(std::move(*material));
    external.push_back(std::move(*model));
    object["__external"] = std::move(external);
  }
  return copy;
}

bool DeclaresReflectionTexture(const json& value) {
  if (value.is_object()) {
    const auto& textures = wpscene::ListMember(value, "textures");
    if (std::ranges::any_of(textures, [](const json& texture) { return texture == kReflectionTarget; })) return true;
  }
  return value.is_structured() && std::ranges::any_of(value, DeclaresReflectionTexture);
}

}  // namespace zadaradud
