#pragma once

#include <memory>
#include <string_view>

namespace zadaradud {

namespace wpscene {
struct WPMaterial;
}
struct ParseContext;
struct SceneMaterial;
struct WPShaderInfo;

// Binds the constants that change while the scene runs, by a user property, a script or keyframes, to the scene's
// runtime context. Called once the material is part of its mesh. The owner is the layer's name: scripts find the
// constants' timelines under it.
void RegisterDrivenMaterialConstants(ParseContext& ctx, const std::shared_ptr<SceneMaterial>& material,
                                     const wpscene::WPMaterial& record, const WPShaderInfo& info,
                                     std::string_view owner);

}  // namespace zadaradud
