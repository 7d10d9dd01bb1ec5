#pragma once

#include <nlohmann/json.hpp>
#include <string>

#include "Scene/Parse/wpscene/WPMiscObjectBase.h"

namespace zadaradud::wpscene {

struct WPCameraObject : WPMiscObjectBase {
  std::string path;       // the document of its camera paths
  std::string queuemode;  // in which order they are played
  float fov = 0;          // degrees
  float zoom = 1;
  nlohmann::json fovSetting, zoomSetting;
  bool solid = false;
  bool disablepropagation = false;

  bool FromJson(const nlohmann::json& json);
};

}  // namespace zadaradud::wpscene
