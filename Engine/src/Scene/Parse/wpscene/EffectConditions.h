#pragma once

#include <nlohmann/json_fwd.hpp>

namespace zadaradud::wpscene {

// Whether the "conditions" of a part of an effect's file hold for the combos that an object gives the effect. A combo
// that isn't given, or isn't a number, is 0.
bool EffectConditionsHold(const nlohmann::json& conditions, const nlohmann::json& combos);

}  // namespace zadaradud::wpscene
