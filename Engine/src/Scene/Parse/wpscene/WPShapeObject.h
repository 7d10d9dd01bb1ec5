#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

#include "Scene/Parse/wpscene/WPImageEffect.h"
#include "Scene/Parse/wpscene/WPMiscObjectBase.h"

namespace zadaradud::wpscene {

struct WPShapeObject : WPMiscObjectBase {
  std::string shape;  // its kind
  std::vector<WPImageEffect> effects;

  bool FromJson(const nlohmann::json& json, const fs::VFS& vfs);
};

}  // namespace zadaradud::wpscene
