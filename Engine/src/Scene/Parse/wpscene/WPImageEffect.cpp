#include "Scene/Parse/wpscene/WPImageEffect.h"

#include <algorithm>
#include <functional>
#include <string_view>
#include <utility>

#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/EffectConditions.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

bool IsWanted(const json& part, const json& combos) {
  return !part.is_object() || EffectConditionsHold(Member(part, "conditions"), combos);
}

const WPEffectFbo* FindFbo(const std::vector<WPEffectFbo>& fbos, const std::string& name) {
  const auto fbo = std::find_if(fbos.begin(), fbos.end(), [&](const WPEffectFbo& each) { return each.name == name; });
  return fbo == fbos.end() ? nullptr : &*fbo;
}

bool ReadMaterial(const std::string& path, const fs::VFS& vfs, WPMaterial& material) {
  json document;
  if (ReadAssetJson(vfs, path, document) && material.FromJson(document)) return true;
  ZLOG_ERROR("effect pass material %s cannot be loaded", path.c_str());
  return false;
}

// Without the inputs that the combos rule out.
WPMaterialPass ReadPass(const json& element, const json& combos) {
  WPMaterialPass pass;
  const auto& inputs = ListMember(element, "bind");
  const auto wanted = [&](const json& input) { return IsWanted(input, combos); };
  if (std::all_of(inputs.begin(), inputs.end(), wanted)) {
    pass.FromJson(element);
  } else {
    json reduced = element;
    std::erase_if(reduced["bind"].get_ref<json::array_t&>(), std::not_fn(wanted));
    pass.FromJson(reduced);
  }
  return pass;
}

bool AddPass(const json& element, std::size_t index, const std::string& materialPath, const fs::VFS& vfs,
             const json& combos, WPImageEffect& effect) {
  WPMaterial material;
  if (!ReadMaterial(materialPath, vfs, material)) return false;
  effect.materials.push_back(std::move(material));
  effect.materialPaths.push_back(materialPath);
  effect.passes.push_back(ReadPass(element, combos));
  effect.passIndices.push_back(index);
  return true;
}

void AddCommand(const json& element, WPImageEffect& effect) {
  WPEffectCommand& command = effect.commands.emplace_back();
  ReadPlainString(element, "command", command.command);
  ReadPlainString(element, "target", command.target);
  ReadPlainString(element, "source", command.source);
  command.afterPass = static_cast<std::uint32_t>(effect.materials.size());
}

// The actions that scripts call by name; clearing buffers is the only one.
void ReadFunctions(const json& functions, WPImageEffect& effect) {
  if (!functions.is_object()) return;
  for (const auto& [name, value] : functions.items()) {
    std::string action;
    if (name.empty() || !ReadText(value, "action", action) || action != "clear") continue;
    WPEffectFunction function{name, {}};
    for (const json& fboName : ListMember(value, "fbos"))
      if (const auto* fbo = fboName.is_string() ? FindFbo(effect.fbos, fboName) : nullptr)
        function.fbos.push_back(static_cast<std::uint32_t>(fbo - effect.fbos.data()));
    if (!function.fbos.empty()) effect.functions.push_back(std::move(function));
  }
}

// The first pass composes into a buffer of its own, which the second one reads.
bool LinkComposePasses(WPImageEffect& effect) {
  if (effect.materials.size() != 2) {
    ZLOG_ERROR("compose effect needs exactly two passes, has %zu", effect.materials.size());
    return false;
  }
  WPEffectFbo buffer;
  int number = 0;
  do buffer.name = "_rt_FullCompoBuffer" + std::to_string(++number);
  while (FindFbo(effect.fbos, buffer.name));
  buffer.format = "rgba_backbuffer";
  buffer.unique = true;
  effect.passes[0].target = buffer.name;
  effect.passes[0].bind.push_back({"previous", 0});
  effect.passes[1].bind.push_back({buffer.name, 0});
  effect.fbos.push_back(std::move(buffer));
  return true;
}

// Three or four numbers; an empty text is transparent black.
bool ReadClearColour(std::string_view text, std::array<float, 4>& colour) {
  if (text.empty()) return true;
  std::size_t count = 0;
  for (std::string_view token = TakeToken(text, " "); !token.empty() && count < 4; token = TakeToken(text, " "))
    ParseNumberToken(token, colour[count++]);
  return count >= 3;
}

}  // namespace

bool WPEffectFbo::FromJson(const json& object) {
  if (!ReadText(object, "name", name) || !ReadText(object, "format", format)) return false;
  ReadUnsigned(object, "scale", scale);
  if (scale == 0) {
    ZLOG_INFO("effect buffer '%s' has a scale of 0, reading it as 1", name.c_str());
    scale = 1;
  }
  ReadUnsigned(object, "width", width);
  ReadUnsigned(object, "height", height);
  ReadUnsigned(object, "fit", fit);
  unique = Member(object, "unique") == true;
  repeat = Member(object, "uvs") == "repeat";
  if (std::string text; ReadText(object, "clear", text)) hasClear = ReadClearColour(text, clear);
  return true;
}

bool WPImageEffect::FromFileJson(const json& file, const fs::VFS& vfs, const json& combos) {
  if (!file.is_object()) return false;
  ReadNumberSetting(file, "version", version);
  ReadPlainString(file, "name", name);
  for (const json& element : ListMember(file, "fbos"))
    if (WPEffectFbo fbo; IsWanted(element, combos) && fbo.FromJson(element)) fbos.push_back(std::move(fbo));

  const auto& elements = ListMember(file, "passes");
  if (elements.empty()) {
    ZLOG_ERROR("effect file has no passes");
    return false;
  }
  bool composes = false;
  for (std::size_t i = 0; i < elements.size(); ++i) {
    const json& element = elements[i];
    if (!element.is_object()) return false;
    if (!IsWanted(element, combos)) continue;
    if (std::string material; ReadPlainString(element, "material", material)) {
      if (!AddPass(element, i, material, vfs, combos, *this)) return false;
      composes |= UnwrapSetting(Member(element, "compose")) == true;
    } else if (element.contains("command")) {
      AddCommand(element, *this);
    } else {
      ZLOG_ERROR("effect pass has neither a material nor a command");
      return false;
    }
  }
  ReadFunctions(Member(file, "functions"), *this);
  return !composes || LinkComposePasses(*this);
}

bool WPImageEffect::FromJson(const json& object, const fs::VFS& vfs) {
  if (!object.is_object()) return false;
  std::string path;
  if (!ReadPlainString(object, "file", path) || path.empty()) {
    ZLOG_ERROR("effect instance has no file");
    return false;
  }
  ReadNumberSetting(object, "id", id);
  ReadPlainString(object, "name", name);
  instanceName = name;
  ReadPlainFlag(object, "visible", visible);
  if (const json& member = Member(object, "visible"); HasAnyOf(member, {"script", "user"})) {
    visibleSetting = member;
    visibleScripted = member.contains("script");
  }

  json file;
  if (!ReadAssetJson(vfs, path, file) || !FromFileJson(file, vfs, Member(object, "combos"))) {
    ZLOG_ERROR("cannot load effect file %s", path.c_str());
    return false;
  }

  // The object counts its passes as the file does, those included that aren't drawn.
  const auto& overrides = ListMember(object, "passes");
  for (std::size_t i = 0; i < passes.size() && passIndices[i] < overrides.size(); ++i)
    if (WPMaterialPass over; over.FromJson(overrides[passIndices[i]])) passes[i].MergePass(over);
  return true;
}

void ReadMiscEffects(const json& object, const fs::VFS& vfs, std::vector<WPImageEffect>& out) {
  for (const json& element : ListMember(object, "effects"))
    if (WPImageEffect effect; effect.FromJson(element, vfs)) out.push_back(std::move(effect));
}

}  // namespace zadaradud::wpscene
