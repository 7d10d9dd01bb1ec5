// The colour, brightness and alpha of a layer, as its materials know them.
#pragma once

#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string_view>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

namespace wpscene {
struct WPImageObject;
}
class SceneRuntimeContext;
struct ParseContext;
struct SceneMaterial;

using LayerMaterials = std::vector<std::shared_ptr<SceneMaterial>>;

void SetLayerTint(const ParseContext& ctx, SceneMaterial& material, const wpscene::WPImageObject& object);
// For passes that work on a picture that is tinted already.
void SetNeutralTint(SceneMaterial& material);

// Lets the materials follow the object's "color" and "brightness" while the scene runs. The colour is the one that the
// materials have. Does nothing without a runtime context.
void RegisterLayerTint(ParseContext& ctx, std::string_view layer, const nlohmann::json& object, const Vector3f& colour,
                       const LayerMaterials& materials);

// The same for "alpha". The runtime context may be null.
void RegisterAlphaSetting(SceneRuntimeContext* runtime, std::string_view layer, const nlohmann::json& setting,
                          float alpha, const LayerMaterials& materials);

}  // namespace zadaradud
