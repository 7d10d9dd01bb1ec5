#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Scene/SceneShadowState.h"

namespace zadaradud {

struct SceneMaterial;

// A material as it was built for one shadow configuration.
struct ShadowMaterialVersion {
  std::shared_ptr<SceneMaterial> material;                          // null until it is first needed
  std::vector<std::pair<std::size_t, std::string>> targetBindings;  // texture slot and render target
  SceneShadowVariantKey key;
};

// The two faces of a material that samples the shadow atlas: without one, and with one.
struct ShadowMaterialVariants {
  std::array<ShadowMaterialVersion, 2> versions;
  std::function<ShadowMaterialVersion(bool withAtlas)> build;
  std::vector<std::size_t> shadowAtlasSlots;  // the texture slots that sample the atlas
};

}  // namespace zadaradud
