#include "Scene/Parse/Materials/UtilityMaterial.h"

#include <string>

#include "Fs/VFS.h"
#include "Utils/Json.h"

namespace zadaradud {

std::optional<wpscene::WPMaterial> ReadUtilityMaterial(const fs::VFS& vfs, std::string_view name) {
  const auto file = vfs.Open("/assets/materials/util/" + std::string(name) + ".json");
  nlohmann::json document;
  wpscene::WPMaterial material;
  if (!file || !ParseJson(file->ReadAllStr(), document) || !material.FromJson(document)) return std::nullopt;
  return material;
}

}  // namespace zadaradud
