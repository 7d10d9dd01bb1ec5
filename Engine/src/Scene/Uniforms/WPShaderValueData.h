#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "Scene/Puppet/WPPuppetLayer.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class SceneNode;
struct EffectArea;
struct SceneVolumetricLight;

// What a layer's builder knows of one pass of one node.
struct WPShaderValueData {
  const SceneVolumetricLight* volumetricLight = nullptr;  // only for the passes that draw one
  SceneNode* layerNode = nullptr;                         // the layer that an effect's pass belongs to
  const EffectArea* effectArea = nullptr;                 // of that layer; it lives as long as the pass
  Vector2f parallaxDepth;
  SceneNode* ownerNode = nullptr;                                      // whose parallax the draw follows
  std::vector<std::pair<std::uint64_t, std::string>> textureBindings;  // texture slot and render target
  Vector2f altModelScale{1, 1};
  WPPuppetLayer puppetLayer;
  std::int32_t morphSelector = 0;    // the model's mesh whose morphs apply
  std::uint8_t orientationMode = 0;  // how particles face the camera
};

}  // namespace zadaradud
