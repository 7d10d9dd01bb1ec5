// An object that shows a picture, with the model and the material that it names.
#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "Scene/Parse/wpscene/WPImageEffect.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Scene/Parse/wpscene/WPMiscObjectBase.h"
#include "Scene/Puppet/WPPuppetLayer.h"

namespace zadaradud::wpscene {

struct WPImageObject : WPMiscObjectBase {
  std::string image;  // the model's document
  std::array<float, 2> size{2, 2};
  std::array<float, 2> cropoffset{};
  std::string alignment = "center";
  std::string attachment;  // where it hangs on the parent's puppet

  std::array<float, 3> color{1, 1, 1};
  bool systemTextureOnWhite = false;  // the system's picture replaces a plain white one, which was tinted
  float alpha = 1;
  bool alphaDriven = false;  // by a user property, a script or an animation
  nlohmann::json alphaSetting;
  float brightness = 1;
  std::int32_t colorBlendMode = 0;

  bool copybackground = true;
  bool clampuvs = true;
  bool perspective = false;
  bool ledsource = false;
  bool castshadow = false;
  bool solid = true;
  bool disablepropagation = false;

  // As the model says.
  bool fullscreen = false;
  bool autosize = false;
  bool projectlayer = false;
  bool solidlayer = false;
  bool nopadding = false;
  bool instanced = false;
  bool modelPassthrough = false;
  bool passthrough = false;  // the same, unless the object says otherwise

  WPMaterial material;
  WPMaterialPass materialChanges;  // which the object makes, and `material` has
  std::string filePicture;         // the material's first texture without them
  std::vector<WPImageEffect> effects;

  bool hasPuppet = false;
  std::string puppet;  // its model file
  std::vector<WPPuppetLayer::AnimationLayer> animationLayers;
  std::vector<nlohmann::json> animationLayerJson;  // as written, one for each of them

  // False when image, model or material can't be found; the log says which.
  bool FromJson(const nlohmann::json& json, const fs::VFS& vfs);
};

}  // namespace zadaradud::wpscene
