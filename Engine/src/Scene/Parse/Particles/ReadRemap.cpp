#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <sstream>

#include "Scene/Parse/Particles/ParticleEntry.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"

namespace zadaradud::ParticleRemap {
namespace {

using nlohmann::json;
using wpscene::Member;

// The names stand in the order of the enumeration.
template <class Enum>
void Choose(const json& entry, const char* key, std::initializer_list<std::string_view> names, Enum& out) {
  std::string text;
  if (!wpscene::ReadText(entry, key, text)) return;
  const auto found = std::ranges::find(names, text);
  out = found == names.end() ? Enum::None : static_cast<Enum>(found - names.begin());
}

void ChooseQuantity(const json& entry, const char* key, Quantity& out) {
  Choose(entry, key,
         {"lifetimefraction",
          "maxlifetime",
          "size",
          "opacity",
          "speed",
          "rotation",
          "angularspeed",
          "distancetocontrolpoint",
          "positionbetweentwocontrolpoints",
          "runtime",
          "timeofday",
          "particlesystemtime",
          "layertime",
          "color",
          "position",
          "velocity",
          "controlpoint",
          "deltatocontrolpoint",
          "directiontocontrolpoint",
          "layerorigin"},
         out);
}

void ChooseComponent(const json& entry, const char* key, Component& out) {
  Choose(entry, key, {"all", "x", "y", "z", "sum", "average", "max", "min"}, out);
}

std::int32_t Integer(const json& entry, const char* key, std::int32_t fallback) {
  const json& value = Member(entry, key);
  return value.is_number() ? wpscene::ReadWholeNumber<std::int32_t>(value).value_or(fallback) : fallback;
}

std::size_t Point(const json& entry, const char* key, std::int32_t fallback) {
  return std::clamp(Integer(entry, key, fallback), 0, 7);
}

Vector3d Range(const json& entry, const char* key, double fallback) {
  const json& value = Member(entry, key);
  if (!value.is_string()) return Vector3d{1, 1, 1} * (value.is_number() ? value.get<double>() : fallback);
  Vector3d range;
  std::istringstream(value.get<std::string>()) >> range[0] >> range[1] >> range[2];
  return range;
}

}  // namespace

Config Read(const json& entry) {
  Config config;
  Choose(entry, "operation", {"remap", "multiply", "add", "subtract"}, config.operation);
  ChooseQuantity(entry, "input", config.input);
  ChooseQuantity(entry, "output", config.output);
  ChooseComponent(entry, "inputcomponent", config.inputComponent);
  ChooseComponent(entry, "outputcomponent", config.outputComponent);
  Choose(entry, "transformfunction", {"none", "sine", "square", "saw", "triangle", "simplexnoise", "fbmnoise"},
         config.transform);

  const std::int32_t flags = Integer(entry, "flags", 1);
  config.clampInput = flags & 1;
  config.clampOutput = flags & 2;
  config.inputMin = Range(entry, "inputrangemin", 0);
  config.inputSpan = Range(entry, "inputrangemax", 1) - config.inputMin;
  std::ranges::replace(config.inputSpan.data, 0.0, 1.1920929e-7);
  config.outputMin = Range(entry, "outputrangemin", 0);
  config.outputSpan = Range(entry, "outputrangemax", 1) - config.outputMin;

  config.inputControlpoint0 = Point(entry, "inputcontrolpoint0", 0);
  config.inputControlpoint1 = Point(entry, "inputcontrolpoint1", 1);
  config.outputControlpoint0 = Point(entry, "outputcontrolpoint0", 0);
  config.outputControlpoint1 = Point(entry, "outputcontrolpoint1", 1);
  if (const json& scale = Member(entry, "transforminputscale"); scale.is_number() && std::isfinite(scale.get<double>()))
    config.inputScale = scale.get<double>();
  config.octaves = std::clamp(Integer(entry, "transformoctaves", 3), 1, 16);
  return config;
}

}  // namespace zadaradud::ParticleRemap
