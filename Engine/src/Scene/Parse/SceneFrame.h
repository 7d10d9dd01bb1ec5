// The canvas of a scene, and what the user's quality leaves of it. The steps are in the order in which the parser takes
// them.
#pragma once

#include <vector>

#include "Scene/Parse/Layers/EntryPlan.h"

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
struct ParseContext;
struct SceneParseRequest;

// As large as the document says, or as its largest picture.
void SizeCanvas(ParseContext& ctx, const wpscene::WPSceneGeneral& general, const std::vector<EntryPlan>& plans);

// The general settings become live, and the user's quality decides what of them is drawn. The result tells whether
// there is bloom.
bool SettleQuality(ParseContext& ctx, const SceneParseRequest& request, const wpscene::WPSceneGeneral& general);

// Whether lights may cast shadows, and whether any does already.
void DecideShadows(ParseContext& ctx);

}  // namespace zadaradud
