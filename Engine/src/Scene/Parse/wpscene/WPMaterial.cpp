#include "Scene/Parse/wpscene/WPMaterial.h"

#include <string_view>

#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

std::string TextOrEmpty(const json& value) { return value.is_string() ? value.get<std::string>() : std::string(); }

WPUserTexture DecodeUserTexture(const json& value) {
  WPUserTexture texture{TextOrEmpty(value), ""};
  ReadText(value, "name", texture.name);
  ReadText(value, "type", texture.type);
  return texture;
}

// One entry per element, so that each stays in its slot. No list gives an empty one.
template <class T>
std::vector<T> DecodeArray(const json& list, T (*decode)(const json&)) {
  std::vector<T> entries;
  if (list.is_array())
    for (const json& element : list) entries.push_back(decode(element));
  return entries;
}

std::unordered_map<std::string, std::int32_t> ReadCombos(const json& object) {
  std::unordered_map<std::string, std::int32_t> combos;
  if (!object.is_object()) return combos;
  for (const auto& [name, value] : object.items()) {
    if (value.is_boolean())
      combos[name] = value.get<bool>();
    else if (const auto number = ReadWholeNumber<std::int32_t>(value))
      combos[name] = *number;
  }
  return combos;
}

std::vector<float> ReadConstantComponents(const json& value) {
  if (value.is_number()) return {value.get<float>()};
  std::vector<float> components;
  if (value.is_array())
    for (const json& element : value) components.push_back(element.is_number() ? element.get<float>() : 0);
  if (value.is_string()) {
    std::string_view rest = value.get_ref<const std::string&>();
    for (std::string_view token = TakeToken(rest); !token.empty(); token = TakeToken(rest))
      ParseNumberToken(token, components.emplace_back());
  }
  return components;
}

WPConstantShaderValue ReadConstant(const json& value) {
  WPConstantShaderValue constant;
  if (value.is_number() || value.is_string()) constant.value = ReadConstantComponents(value);
  if (!value.is_object()) return constant;
  for (const auto& [key, member] : value.items()) {
    if (key == "value") {
      constant.value = ReadConstantComponents(member);
    } else if (key == "user") {
      constant.user = TextOrEmpty(member);
      std::string condition;
      if (member.is_object() && ReadText(member, "name", constant.user) && ReadText(member, "condition", condition))
        constant.condition = std::move(condition);
    } else if (key == "script") {
      constant.script = TextOrEmpty(member);
    } else if (key == "scriptproperties" && member.is_object()) {
      constant.scriptproperties = member;
    } else if (key == "animation" && member.is_object()) {
      constant.animation = member;
    }
  }
  return constant;
}

std::unordered_map<std::string, WPConstantShaderValue> ReadConstants(const json& object) {
  std::unordered_map<std::string, WPConstantShaderValue> constants;
  if (object.is_object())
    for (const auto& [name, value] : object.items()) constants[name] = ReadConstant(value);
  return constants;
}

void ReadPassShape(const json& pass, WPMaterialValues& out) {
  if (const auto member = pass.find("textures"); member != pass.end()) out.textures = DecodeArray(*member, TextOrEmpty);
  if (const auto member = pass.find("usertextures"); member != pass.end())
    out.usertextures = DecodeArray(*member, DecodeUserTexture);
  if (const auto member = pass.find("combos"); member != pass.end()) out.combos = ReadCombos(*member);
  if (const auto member = pass.find("constantshadervalues"); member != pass.end())
    out.constantshadervalues = ReadConstants(*member);
}

}  // namespace

bool IsSystemUserTexture(const WPUserTexture& texture) {
  return texture.type == "system" && (texture.name == "$mediaThumbnail" || texture.name == "$mediaPreviousThumbnail");
}

void WPMaterialValues::MergePass(const WPMaterialValues& pass) {
  if (textures.size() < pass.textures.size()) textures.resize(pass.textures.size());
  for (std::size_t slot = 0; slot < pass.textures.size(); ++slot)
    if (!pass.textures[slot].empty()) textures[slot] = pass.textures[slot];

  if (usertextures.size() < pass.usertextures.size()) usertextures.resize(pass.usertextures.size());
  for (std::size_t slot = 0; slot < pass.usertextures.size(); ++slot)
    if (const auto& texture = pass.usertextures[slot]; !texture.name.empty() || !texture.type.empty())
      usertextures[slot] = texture;

  for (const auto& [name, value] : pass.combos) combos[name] = value;
  for (const auto& [name, value] : pass.constantshadervalues) constantshadervalues[name] = value;
}

bool WPMaterialPassBindItem::FromJson(const json& item) {
  if (!ReadText(item, "name", name)) return false;
  index = 0;
  ReadNumberSetting(item, "index", index);
  return true;
}

bool WPMaterialPass::FromJson(const json& pass) {
  if (!pass.is_object()) return false;
  ReadPassShape(pass, *this);
  ReadText(pass, "target", target);
  for (const json& element : ListMember(pass, "bind"))
    if (WPMaterialPassBindItem item; item.FromJson(element)) bind.push_back(std::move(item));
  return true;
}

bool WPMaterial::FromJson(const json& document) {
  if (!document.is_object()) return false;
  const auto& passes = ListMember(document, "passes");
  if (passes.empty()) {
    ZLOG_ERROR("material has no passes");
    return false;
  }
  const json& pass = passes.front();
  if (!pass.is_object()) return false;
  if (!ReadText(pass, "shader", shader)) {
    ZLOG_ERROR("material pass has no shader");
    return false;
  }
  ReadText(pass, "blending", blending);
  ReadText(pass, "cullmode", cullmode);
  ReadText(pass, "depthtest", depthtest);
  ReadText(pass, "depthwrite", depthwrite);
  ReadText(pass, "alphawriting", alphawriting);
  ReadPassShape(pass, *this);
  return true;
}

}  // namespace zadaradud::wpscene
