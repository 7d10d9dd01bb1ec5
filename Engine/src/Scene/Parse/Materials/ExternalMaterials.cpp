#include "Scene/Parse/Materials/ExternalMaterials.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <utility>

#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

using nlohmann::json;

// Whoever builds the object reports what is missing.
std::optional<json> FindDocument(const fs::VFS& vfs, const json& path) {
  json document;
  if (!path.is_string() || !wpscene::FindAssetJson(vfs, path.get_ref<const std::string&>(), document)) return {};
  return document.is_object() ? std::optional(std::move(document)) : std::nullopt;
}

}  // namespace

json WithExternalMaterials(const json& objects, const fs::VFS& vfs) {
  json copy = objects;
  for (json& object : copy) {
    if (!object.is_object()) continue;
    std::optional<json> model = FindDocument(vfs, wpscene::Member(object, "image"));
    if (!model) continue;
    json external = json::array();
    if (std::optional<json> material = FindDocument(vfs, wpscene::Member(*model, "material")))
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
