// A scene's document, but for its objects.
#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

#include "Scene/Parse/wpscene/WPSceneGeneral.h"

namespace zadaradud::wpscene {

struct WPSceneCamera {
  std::array<float, 3> center{};
  std::array<float, 3> eye{0, 0, 1};
  std::array<float, 3> up{0, 1, 0};
  std::vector<std::string> paths;  // documents of camera paths; "" where the scene names none

  bool FromJson(const nlohmann::json& json);
};

struct WPScene {
  std::uint16_t packageVersion = 0;  // 0 when not known
  std::int32_t version = 0;
  WPSceneCamera camera;
  WPSceneGeneral general;

  // False when the document is not an object; missing blocks are logged and keep their defaults.
  bool FromJson(const nlohmann::json& json, std::uint16_t packageVersion = 0);
};

}  // namespace zadaradud::wpscene
