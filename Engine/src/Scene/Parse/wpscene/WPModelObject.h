// An object that shows a solid model.
#pragma once

#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "Scene/Parse/wpscene/WPMiscObjectBase.h"
#include "Scene/Puppet/WPPuppetLayer.h"

namespace zadaradud::wpscene {

struct WPModelObject : WPMiscObjectBase {
  std::string model;       // its file
  std::string attachment;  // where it hangs on the parent's puppet
  bool perspective = false;
  bool solid = true;
  bool disablepropagation = false;
  bool rootmotion = false;  // animations that walk move the layer
  bool castshadow = true;
  std::vector<WPPuppetLayer::AnimationLayer> animationLayers;
  std::vector<nlohmann::json> animationLayerJson;  // as written, one for each of them

  // False when it names no model.
  bool FromJson(const nlohmann::json& json);
};

}  // namespace zadaradud::wpscene
