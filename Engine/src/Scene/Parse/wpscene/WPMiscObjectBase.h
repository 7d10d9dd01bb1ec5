// What the objects of a scene have in common. What ends in Setting is the member as written, for live binding.
#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

namespace zadaradud::wpscene {

// Particles read these more loosely than objects of other kinds.
struct WPObjectMembers {
  std::int32_t id = 0;
  std::int32_t parent = -1;
  std::string name;
  std::array<float, 3> origin{};
  std::array<float, 3> scale{1, 1, 1};
  std::array<float, 3> angles{};
  std::array<float, 2> parallaxDepth{1, 1};
  bool visible = true;
  std::vector<std::int32_t> dependencies;
  nlohmann::json originSetting, scaleSetting, anglesSetting, visibleSetting;
  nlohmann::json fieldBindings;  // every member that something changes while the scene runs, by key
};

struct WPMiscObjectBase : WPObjectMembers {
  bool locktransforms = false;
  bool muteineditor = false;
  bool nointerpolation = false;
  bool originDriven = false;   // by a user property or a script that computes it
  bool visibleDriven = false;  // by a user property or any script
  nlohmann::json instance;     // an object, or null

  void FromCommonJson(const nlohmann::json& json);
};

// Appends the ids of the objects that this one needs.
void ParseDependencies(const nlohmann::json& object, std::vector<std::int32_t>& out);

// Makes `out` an object of those members that a user property, a script or an animation drives.
void AbsorbFieldBindings(const nlohmann::json& object, nlohmann::json& out);

}  // namespace zadaradud::wpscene
