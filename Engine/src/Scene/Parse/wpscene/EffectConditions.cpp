#include "Scene/Parse/wpscene/EffectConditions.h"

#include <algorithm>
#include <cmath>
#include <nlohmann/json.hpp>
#include <string>

#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::wpscene {
namespace {

using nlohmann::json;

// The whole number that a member holds; 0 for anything else.
double WholeMember(const json& object, const std::string& key) {
  const json& member = Member(object, key);
  return member.is_number() ? std::trunc(member.get<double>()) : 0;
}

bool ConditionHolds(double combo, const json& condition) {
  if (condition.is_number()) return combo == std::trunc(condition.get<double>());
  if (!condition.is_object()) return true;
  const double value = WholeMember(condition, "value");
  std::string op;
  ReadText(condition, "op", op);
  if (op == "ge") return combo >= value;
  if (op == "gt") return combo > value;
  if (op == "le") return combo <= value;
  if (op == "lt") return combo < value;
  return combo == value;
}

}  // namespace

bool EffectConditionsHold(const json& conditions, const json& combos) {
  if (!conditions.is_array()) return true;
  return std::all_of(conditions.begin(), conditions.end(), [&](const json& element) {
    if (!element.is_object()) return true;
    for (const auto& [name, condition] : element.items())
      if (!ConditionHolds(WholeMember(combos, name), condition)) return false;
    return true;
  });
}

}  // namespace zadaradud::wpscene
