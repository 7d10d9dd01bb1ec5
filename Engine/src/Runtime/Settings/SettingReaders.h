// How the values of settings are read: any kind that can mean a number, a truth or a list of numbers does, and what
// can't reads as 0, false or zeros. None of them fails. A setting is its datum, or an object that has it as "value".
//
// A lone number fills a vector, and a list in a text has blanks between its numbers. GetJsonValue, which reads the
// fields that are no settings, differs in both.
#pragma once

#include <cstddef>
#include <nlohmann/json_fwd.hpp>

#include "Utils/Linalg.h"

namespace zadaradud {

// The setting's "value", or the setting itself when it is no object that has one.
const nlohmann::json& DatumOf(const nlohmann::json& setting);

float NumberOf(const nlohmann::json& datum);
bool parse_bool(const nlohmann::json& setting);
Vector3f parse_vec3(const nlohmann::json& setting);
float read_lane(const nlohmann::json& setting, std::size_t lane);  // one component; a number is the first

// A member of an object, in full precision.
double LenientDouble(const nlohmann::json& object, const char* key);

}  // namespace zadaradud
