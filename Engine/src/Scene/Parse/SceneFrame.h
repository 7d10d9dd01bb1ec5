// What a scene has apart from its layers: the canvas, the quality, the cameras and the targets that it is drawn into.
// The steps are in the order in which the parser takes them.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <vector>

#include "Scene/Parse/Layers/EntryPlan.h"

namespace zadaradud {

namespace wpscene {
struct WPScene;
struct WPSceneGeneral;
}  // namespace wpscene
struct ParseContext;
struct SceneParseRequest;

// As large as the document says, or as its largest picture.
void SizeCanvas(ParseContext& ctx, const wpscene::WPSceneGeneral& general, const std::vector<EntryPlan>& plans);

// The general settings become live, and the user's quality decides what of them is drawn. The result tells whether
// there is bloom.
bool SettleQuality(ParseContext& ctx, const SceneParseRequest& request, const wpscene::WPSceneGeneral& general);

// Whether lights may cast shadows, and whether any does already.
void DecideShadows(ParseContext& ctx);

// The cameras, the targets that every scene has, and the zoom, which decides the size of both.
void SetUpView(ParseContext& ctx, const SceneParseRequest& request, const wpscene::WPScene& document);

}  // namespace zadaradud
