#include "Scene/Parse/Models/ModelMaterials.h"

#include <algorithm>
#include <string>

#include "Scene/Parse/Shaders/ShaderTexts.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud {
namespace {

using wpscene::WPMaterial;

std::optional<WPMaterial> Read(const fs::VFS& vfs, std::string_view path, nlohmann::json& document) {
  WPMaterial material;
  if (path.empty() || !wpscene::ReadAssetJson(vfs, path, document) || !material.FromJson(document)) return std::nullopt;
  return material;
}

std::string ShadowShaderNamedIn(std::string_view source) {
  constexpr std::string_view kMarker = "[PASS] shadow ", kBlanks = " \t\n\v\f\r";
  while (!source.empty()) {
    std::string_view line = wpscene::TakeToken(source, "\n");
    const std::size_t marker = line.find(kMarker, line.find("//"));
    if (marker == line.npos) continue;
    line.remove_prefix(std::min(line.find_first_not_of(kBlanks, marker + kMarker.size()), line.size()));
    if (!line.empty()) return std::string(line.substr(0, line.find_last_not_of(kBlanks) + 1));
  }
  return "shadowcaster";
}

}  // namespace

std::optional<WPMaterial> ReadPuppetMaterial(const fs::VFS& vfs, std::string_view path) {
  nlohmann::json document;
  return Read(vfs, path, document);
}

std::optional<WPMaterial> ReadModelMaterial(const fs::VFS& vfs, std::string_view path) {
  nlohmann::json document;
  std::optional<WPMaterial> material = Read(vfs, path, document);
  if (!material) return std::nullopt;
  const auto& passes = wpscene::ListMember(document, "passes");
  const auto says = [&passes](const char* key) { return !passes.empty() && passes.front().contains(key); };
  if (!says("cullmode")) material->cullmode = "normal";
  if (!says("depthtest")) material->depthtest = "enabled";
  if (!says("depthwrite")) material->depthwrite = "enabled";
  return material;
}

std::optional<WPMaterial> ShadowCasterMaterial(const fs::VFS& vfs, const WPMaterial& source) {
  std::optional<WPMaterial> caster = ReadModelMaterial(vfs, "materials/util/shadowcaster.json");
  if (!caster) return std::nullopt;
  caster->shader = ShadowShaderNamedIn(ReadShaderText(vfs, "/assets/shaders/" + source.shader + ".frag").value_or(""));
  caster->cullmode = "nocull";
  for (const auto& [name, value] : source.combos) caster->combos[name] = value;
  caster->combos.erase("ALPHATOCOVERAGE");  // comes back with the blending

  const bool cutOut = source.blending == "alphatocoverage";
  caster->blending = cutOut ? source.blending : "normal";
  caster->textures.clear();
  if (cutOut && !source.textures.empty()) caster->textures = {source.textures.front()};

  constexpr std::size_t kMorphSlot = 5;
  const auto morphing = source.combos.find("MORPHING");
  if (morphing != source.combos.end() && morphing->second != 0 && source.textures.size() > kMorphSlot &&
      !source.textures[kMorphSlot].empty()) {
    caster->textures.resize(2);
    caster->textures[1] = source.textures[kMorphSlot];
  }
  return caster;
}

}  // namespace zadaradud
