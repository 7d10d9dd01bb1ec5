// Leaves with the runtime context what builds layers, materials and bloom while the scene runs.
#pragma once

#include <memory>
#include <vector>

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
struct BloomBindings;
struct EntryPlan;
struct LayerObjectIndex;
struct ParseContext;
struct SceneParseRequest;

// Once all layers are built, and before scripts start. Does nothing for a scene without a runtime context.
void InstallRuntimeFactories(const ParseContext& ctx, const SceneParseRequest& request, const LayerObjectIndex& index,
                             const wpscene::WPSceneGeneral& general, const std::vector<EntryPlan>& plans,
                             std::shared_ptr<BloomBindings> bloom);

}  // namespace zadaradud
