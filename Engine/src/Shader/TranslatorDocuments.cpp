#include "Shader/TranslatorDocuments.h"

#include <cstdint>
#include <nlohmann/json.hpp>
#include <set>
#include <stdexcept>
#include <utility>
#include <vector>

#include "Utils/Json.h"

namespace zadaradud::shader {
namespace {

using nlohmann::json;

json Parsed(const std::string& document) {
  json parsed;
  if (const std::string fault = ParseJsonStrictly(document, parsed); !fault.empty()) throw std::runtime_error(fault);
  return parsed;
}

json ListOf(const json& document, const char* key) { return document.value(key, json::array()); }

std::uint32_t SlotKind(const std::string& name) {
  if (name == "buffer") return 0;
  if (name == "texture") return 1;
  if (name == "sampler") return 2;
  throw std::runtime_error("translator shader returned an unknown metal slot kind");
}

ShaderValue DefaultValue(const json& value) {
  const auto kind = value.at("kind").get<std::string>();
  const json& content = value.at("value");
  if (kind == "bool") return content.get<bool>() ? 1.0f : 0.0f;
  if (kind == "number") return content.get<float>();
  if (kind == "vec2" || kind == "vec3" || kind == "vec4" || kind == "matrix4")
    return ShaderValue(content.get<std::vector<float>>());
  return {};
}

}  // namespace

void ApplyTranslatorShaderMetalStageJson(const std::string& document, std::string source, ShaderType kind,
                                         TranslatorShaderMetalStage& stage) {
  const json payload = Parsed(document);
  stage.kind = kind;
  stage.source = std::move(source);
  stage.entryPoint = payload.at("entry_point").get<std::string>();
  if (stage.entryPoint.empty()) throw std::runtime_error("translator shader returned an empty metal entry point");
  stage.languageVersion = payload.value("language_version", "");

  stage.bindings.clear();
  for (const json& binding : ListOf(payload, "bindings"))
    stage.bindings.push_back({.name = binding.at("name").get<std::string>(),
                              .set = binding.at("set").get<std::uint32_t>(),
                              .binding = binding.at("binding").get<std::uint32_t>(),
                              .slotKind = SlotKind(binding.at("slot_kind").get<std::string>()),
                              .slot = binding.at("slot").get<std::uint32_t>()});

  const json conventions = payload.value("conventions", json::object());
  stage.clipSpaceYFlipped = conventions.value("clip_space_y_flipped", false);
  stage.clipSpaceDepthRemapped = conventions.value("clip_space_depth_remapped", false);
  stage.textureOriginFlipped = conventions.value("texture_origin_flipped", false);
}

void ApplyTranslatorShaderMetadataJson(const std::string& document, TranslatorShaderOutput& output) {
  const json metadata = Parsed(document);
  WPShaderInfo found;
  for (const json& combo : ListOf(metadata, "combos"))
    found.combos[combo.at("name").get<std::string>()] = combo.at("value").get<std::string>();
  for (const json& alias : ListOf(metadata, "aliases")) {
    const auto name = alias.at("material").get<std::string>();
    found.aliases[name] = alias.at("uniform").get<std::string>();
    if (alias.value("rad2deg", false))
      found.radianAliases.insert(name);
    else
      found.radianAliases.erase(name);
  }
  for (const json& uniform : ListOf(metadata, "default_uniforms"))
    found.defaultUniforms[uniform.at("name").get<std::string>()] = DefaultValue(uniform.at("value"));
  for (const json& texture : ListOf(metadata, "default_textures"))
    found.defaultTextures.emplace_back(texture.at("slot").get<std::int32_t>(), texture.at("path").get<std::string>());
  const auto sampled = ListOf(metadata, "active_texture_slots").get<std::set<std::uint32_t>>();

  WPShaderInfo& info = output.info;
  for (const auto& [name, value] : found.combos) info.combos[name] = value;
  for (const auto& [name, value] : found.defaultUniforms) info.defaultUniforms[name] = value;
  for (const auto& [name, uniform] : found.aliases) {
    info.aliases[name] = uniform;
    info.radianAliases.erase(name);
  }
  info.radianAliases.merge(found.radianAliases);
  info.defaultTextures.insert(info.defaultTextures.end(), found.defaultTextures.begin(), found.defaultTextures.end());
  output.fragmentInfo.active.insert(sampled.begin(), sampled.end());
}

void ApplyTranslatorShaderReflectionJson(const std::string& document, TranslatorShaderOutput& output) {
  const auto sampled = ListOf(Parsed(document), "active_texture_slots").get<std::set<std::uint32_t>>();
  output.fragmentInfo.active.insert(sampled.begin(), sampled.end());
}

}  // namespace zadaradud::shader
