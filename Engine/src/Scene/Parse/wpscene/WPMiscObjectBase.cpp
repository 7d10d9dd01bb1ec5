#include "Scene/Parse/wpscene/WPMiscObjectBase.h"

#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::wpscene {

using nlohmann::json;

void WPMiscObjectBase::FromCommonJson(const json& object) {
  if (!object.is_object()) return;
  id = ReadExactInteger(Member(object, "id")).value_or(id);
  parent = ReadExactInteger(Member(object, "parent")).value_or(parent);
  ReadPlainString(object, "name", name);
  ReadTolerantVec3Setting(object, "origin", origin, originSetting);
  ReadTolerantVec3Setting(object, "scale", scale, scaleSetting);
  ReadTolerantVec3Setting(object, "angles", angles, anglesSetting);
  originDriven = SettingIsDriven(originSetting);
  ReadPlainVec(object, "parallaxDepth", parallaxDepth);
  KeepSetting(object, "visible", visibleSetting);
  ReadPlainFlag(object, "visible", visible);
  visibleDriven = HasAnyOf(visibleSetting, {"script", "user"});
  ReadPlainFlag(object, "locktransforms", locktransforms);
  ReadPlainFlag(object, "muteineditor", muteineditor);
  ReadPlainFlag(object, "nointerpolation", nointerpolation);
  ParseDependencies(object, dependencies);
  if (const json& member = Member(object, "instance"); member.is_object()) instance = member;
  AbsorbFieldBindings(object, fieldBindings);
}

void ParseDependencies(const json& object, std::vector<std::int32_t>& out) {
  for (const json& element : ListMember(object, "dependencies"))
    if (const auto id = ReadExactInteger(element)) out.push_back(*id);
}

void AbsorbFieldBindings(const json& object, json& out) {
  out = json::object();
  if (!object.is_object()) return;
  for (const auto& [key, member] : object.items())
    if (HasAnyOf(member, {"user", "script", "scriptproperties", "animation"})) out[key] = member;
}

}  // namespace zadaradud::wpscene
