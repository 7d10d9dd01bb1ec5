#include "Runtime/Settings/SettingValues.h"

#include <nlohmann/json.hpp>
#include <optional>
#include <utility>

#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Settings/SettingReaders.h"

namespace zadaradud {

using nlohmann::json;
using Value = std::unique_ptr<DynamicValue>;

namespace {

enum class FollowShape { Plain, Number, Vec3 };

struct UserLink {
  std::string name;  // empty for no link
  std::optional<ConditionInfo> condition;
};

UserLink ReadUserLink(const json& setting) {
  const auto user = setting.find("user");
  if (user == setting.end()) return {};
  if (user->is_string()) return {user->get<std::string>(), {}};

  const auto name = user->find("name");
  if (name == user->end() || !name->is_string()) return {};
  UserLink link{name->get<std::string>(), {}};
  const auto condition = user->find("condition");
  if (condition != user->end() && condition->is_string())
    link.condition = ConditionInfo{link.name, condition->get<std::string>()};
  return link;
}

// A property that the project doesn't declare says nothing until somebody sets it: the setting keeps its constant.
void FollowUserProperty(SceneRuntimeContext& context, const json& setting, FollowShape shape, DynamicValue& value) {
  UserLink link = ReadUserLink(setting);
  if (link.name.empty()) return;
  const bool declared = context.properties->FindPropertyValue(link.name) != nullptr;
  DynamicValue* property = context.properties->FollowProperty(link.name, value);
  if (!property) return;
  if (link.condition) value.attachCondition(std::move(*link.condition));
  if (shape == FollowShape::Vec3)
    value.connectVec3(property, declared);
  else if (shape == FollowShape::Number)
    value.connectNumber(property, declared);  // the options of a list are texts
  else
    value.connect(property, declared);
}

Value ResolveScriptProperty(SceneRuntimeContext& context, const json& setting, std::string_view layer) {
  const json& datum = DatumOf(setting);
  if (datum.is_boolean()) return ResolveBoolSetting(context, setting, layer);

  Value value = std::make_unique<DynamicValue>();
  if (datum.is_number())
    value = std::make_unique<DynamicValue>(NumberOf(datum));
  else if (datum.is_string())
    value = std::make_unique<DynamicValue>(datum.get<std::string>());
  FollowUserProperty(context, setting, datum.is_number() ? FollowShape::Number : FollowShape::Plain, *value);
  return value;
}

// How many numbers a text is; 0 when there is anything else in it.
std::size_t NumbersIn(const json& datum) {
  if (!datum.is_string()) return 0;
  const std::string& text = datum.get_ref<const std::string&>();
  std::size_t count = 0, position = 0;
  for (float number; ReadLeadingNumber(text, position, number);) ++count;
  return text.find_first_not_of(' ', position) == text.npos ? count : 0;
}

Value WithScript(SceneRuntimeContext& context, const json& setting, const std::string& script,
                 const DynamicValue& plain, ScriptedDynamicValue::Site site,
                 std::shared_ptr<ScalarAnimationPlayback> animation) {
  ScriptedDynamicValue::Properties properties;
  const auto own = setting.find("scriptproperties");
  if (own != setting.end() && own->is_object()) {
    for (const auto& [name, property] : own->items())
      properties[name] = ResolveScriptProperty(context, property, site.layer);
  }
  if (animation) site.settingAnimationReference = context.clocks->RegisterSettingAnimation(std::move(animation));

  auto value = std::make_unique<ScriptedDynamicValue>(context, script, std::move(site), std::move(properties), plain);
  context.scripts->RegisterScriptedValue(value.get());
  return value;
}

Value Finish(SceneRuntimeContext& context, const json& setting, Value value, ScriptedDynamicValue::Site site,
             FollowShape shape = FollowShape::Plain, std::shared_ptr<ScalarAnimationPlayback> animation = nullptr) {
  if (const auto script = setting.find("script"); script != setting.end() && script->is_string())
    value = WithScript(context, setting, script->get_ref<const std::string&>(), *value, std::move(site),
                       std::move(animation));
  FollowUserProperty(context, setting, shape, *value);
  return value;
}

}  // namespace

Value ResolveBoolSetting(SceneRuntimeContext& context, const json& setting, std::string_view name, std::int32_t index,
                         std::string key) {
  return Finish(context, setting, std::make_unique<DynamicValue>(parse_bool(setting)),
                {.layer = std::string(name), .animationLayerIndex = index, .effectReference = std::move(key)});
}

Value ResolveFloatSetting(SceneRuntimeContext& context, const json& setting, std::string_view name, std::int32_t index,
                          std::shared_ptr<ScalarAnimationPlayback> animation) {
  return Finish(context, setting, std::make_unique<DynamicValue>(NumberOf(DatumOf(setting))),
                {.layer = std::string(name), .animationLayerIndex = index}, FollowShape::Number, std::move(animation));
}

Value ResolveVec3Setting(SceneRuntimeContext& context, const json& setting, std::string_view name,
                         Vec3SettingSemantic semantic, std::shared_ptr<ScalarAnimationPlayback> animation) {
  return Finish(context, setting, std::make_unique<DynamicValue>(parse_vec3(setting)),
                {.layer = std::string(name), .semantic = semantic}, FollowShape::Vec3, std::move(animation));
}

Value ResolveVectorSetting(SceneRuntimeContext& context, const json& setting, std::size_t components,
                           std::string_view name, std::shared_ptr<ScalarAnimationPlayback> animation) {
  if (components == 3)
    return ResolveVec3Setting(context, setting, name, Vec3SettingSemantic::Plain, std::move(animation));

  const json& datum = DatumOf(setting);
  const auto lane = [&](std::size_t i) { return datum.is_number() ? NumberOf(datum) : read_lane(datum, i); };
  Value value;
  if (components == 4)
    value = std::make_unique<DynamicValue>(Vector4f{lane(0), lane(1), lane(2), lane(3)});
  else if (components == 2)
    value = std::make_unique<DynamicValue>(Vector2f{lane(0), lane(1)});
  else
    value = std::make_unique<DynamicValue>(NumberOf(datum));
  return Finish(context, setting, std::move(value), {.layer = std::string(name)}, FollowShape::Plain,
                std::move(animation));
}

Value ResolveStringSetting(SceneRuntimeContext& context, const json& setting, std::string_view name) {
  const json* text = &DatumOf(setting);
  if (text->is_object()) {
    const auto inner = text->find("text");
    if (inner != text->end()) text = &*inner;
  }
  return Finish(context, setting,
                std::make_unique<DynamicValue>(text->is_string() ? text->get<std::string>() : std::string()),
                {.layer = std::string(name)});
}

Value ResolveAnySetting(SceneRuntimeContext& context, const json& setting, std::string_view name) {
  const json& datum = DatumOf(setting);
  if (datum.is_boolean()) return ResolveBoolSetting(context, setting, name);
  if (datum.is_number()) return ResolveFloatSetting(context, setting, name);
  const std::size_t numbers = datum.is_array() ? datum.size() : NumbersIn(datum);
  if (numbers >= 2 && numbers <= 4) return ResolveVectorSetting(context, setting, numbers, name);
  return ResolveStringSetting(context, setting, name);
}

bool InitialBoolSetting(const json& setting) { return parse_bool(setting); }

std::string UserPropertyName(const json& setting) { return ReadUserLink(setting).name; }

}  // namespace zadaradud
