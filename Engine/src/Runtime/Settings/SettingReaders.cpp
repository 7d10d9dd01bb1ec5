#include "Runtime/Settings/SettingReaders.h"

#include <cmath>
#include <nlohmann/json.hpp>
#include <string>

#include "Runtime/DynamicValue.h"

namespace zadaradud {

using nlohmann::json;

namespace {

// What an object stands for; null for one without a value.
const json* ValueOf(const json& setting) {
  if (!setting.is_object()) return &setting;
  const auto value = setting.find("value");
  return value == setting.end() ? nullptr : &*value;
}

// Reads numbers one after the other into `out` until one is missing, and gives how many there were.
std::size_t ReadNumbers(const std::string& text, float* out, std::size_t count) {
  std::size_t position = 0, read = 0;
  while (read < count && ReadLeadingNumber(text, position, out[read])) ++read;
  return read;
}

}  // namespace

const json& DatumOf(const json& setting) {
  const json* value = ValueOf(setting);
  return value ? *value : setting;
}

float NumberOf(const json& datum) {
  if (datum.is_boolean()) return datum.get<bool>() ? 1.0f : 0.0f;
  float number = 0;
  if (datum.is_number())
    number = datum.get<float>();
  else if (datum.is_string())
    ReadNumbers(datum.get_ref<const std::string&>(), &number, 1);
  return std::isfinite(number) ? number : 0;
}

bool parse_bool(const json& setting) {
  const json* datum = ValueOf(setting);
  if (!datum) return false;
  if (datum->is_boolean()) return datum->get<bool>();
  if (datum->is_number()) return datum->get<double>() != 0;
  return *datum == "true" || *datum == "1";
}

Vector3f parse_vec3(const json& setting) {
  const json* datum = ValueOf(setting);
  if (!datum) return {};
  Vector3f v;
  if (datum->is_number()) {
    const float number = NumberOf(*datum);
    v = {number, number, number};
  } else if (datum->is_string()) {
    ReadNumbers(datum->get_ref<const std::string&>(), v.data, 3);
  } else if (datum->is_array() && datum->size() >= 3) {
    for (std::size_t i = 0; i < 3; ++i) {
      if (!(*datum)[i].is_number()) return {};
      v[i] = NumberOf((*datum)[i]);
    }
  }
  return v;
}

float read_lane(const json& setting, std::size_t lane) {
  constexpr std::size_t lanes = 4;
  const json* datum = ValueOf(setting);
  if (!datum || lane >= lanes) return 0;
  if (datum->is_string()) {
    float numbers[lanes];
    return ReadNumbers(datum->get_ref<const std::string&>(), numbers, lane + 1) > lane ? numbers[lane] : 0;
  }
  if (datum->is_array()) return lane < datum->size() && (*datum)[lane].is_number() ? NumberOf((*datum)[lane]) : 0;
  return lane == 0 ? NumberOf(*datum) : 0;
}

double LenientDouble(const json& object, const char* key) {
  const auto member = object.find(key);
  if (member == object.end()) return 0;
  if (!member->is_number()) return NumberOf(*member);
  const double number = member->get<double>();
  return std::isfinite(number) ? number : 0;
}

}  // namespace zadaradud
