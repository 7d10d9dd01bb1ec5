#pragma once

#include <array>
#include <nlohmann/json.hpp>
#include <string>

#include "Scene/Parse/wpscene/WPMiscObjectBase.h"

namespace zadaradud::wpscene {

struct WPLightObject : WPMiscObjectBase {
  std::string light;  // "lpoint", "lspot", "ltube" or "ldirectional"
  std::array<float, 3> color{};
  float radius = 1;
  float intensity = 0;
  float exponent = 2;
  nlohmann::json colorSetting, radiusSetting, intensitySetting, exponentSetting;
  float innercone = 20;  // degrees
  float outercone = 30;
  std::array<float, 3> controlpoint{2, 0, 0};  // the other end of a tube

  bool castshadow = false;
  float cascadedistance0 = 3;
  float cascadedistance1 = 10;
  float cascadedistance2 = 100;
  float lightsourcesize = 0;

  bool usecookie = false;
  std::string cookie;  // a texture; never empty, since a script may switch it on

  bool castvolumetrics = false;
  float density = 2;
  float volumetricsexponent = 1;

  bool FromJson(const nlohmann::json& json);
};

}  // namespace zadaradud::wpscene
