#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <nlohmann/json_fwd.hpp>
#include <string>

namespace zadaradud::wpscene {

// What one object of the scene changes about its particle file.
struct ParticleInstanceoverride {
  bool enabled = false;
  std::int32_t id = 0;

  // Factors.
  float alpha = 1;
  float count = 1;
  float lifetime = 1;
  float rate = 1;
  float speed = 1;
  float size = 1;
  float brightness = 1;
  bool brightnessSet = false;  // whether it takes effect: the builder of the layer decides

  bool hasColor = false;
  bool hasColorn = false;
  std::array<float, 3> color{1, 1, 1};   // 0 to 255
  std::array<float, 3> colorn{1, 1, 1};  // 0 to 1

  std::array<bool, 8> controlpointSet{};
  std::array<std::array<float, 3>, 8> controlpoint{};
  std::array<bool, 8> controlpointangleSet{};
  std::array<std::array<float, 3>, 8> controlpointangle{};  // radians

  std::map<std::string, std::string> userBindings;  // from members to the user properties that drive them

  void FromJson(const nlohmann::json& json);
};

}  // namespace zadaradud::wpscene
