#include "Scene/Parse/UserChoices.h"

#include <nlohmann/json.hpp>

#include "Runtime/DynamicValue.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using Kind = RuntimeScalarValue::Kind;

json Chosen(const json& setting, const RuntimeScalarValue& choice) {
  const DynamicValue held = choice.kind == Kind::Text ? DynamicValue(choice.text) : DynamicValue(choice.number);
  const json& condition = wpscene::Member(setting["user"], "condition");
  if (condition.is_string()) return DynamicValue::ChoiceMatches(held, condition.get_ref<const std::string&>());

  const json& written = wpscene::UnwrapSetting(setting);
  if (written.is_boolean()) return held.getBool();
  if (written.is_number()) return choice.asFloat();
  if (choice.kind == Kind::Text) return choice.text;
  return choice.kind == Kind::Bool ? json(choice.truth) : json(choice.number);
}

}  // namespace

void TakeUserChoices(json& node, const PropertyMap& choices) {
  if (!node.is_structured()) return;
  if (node.contains("user"))
    if (const auto choice = choices.find(UserPropertyName(node)); choice != choices.end())
      node["value"] = Chosen(node, choice->second);
  for (json& member : node) TakeUserChoices(member, choices);
}

}  // namespace zadaradud
