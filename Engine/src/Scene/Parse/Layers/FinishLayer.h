#pragma once

namespace zadaradud {

class SceneNode;
struct EntryPlan;
struct ParseContext;

// Takes a layer that was built while the scene runs through what all layers go through at the end of loading.
void FinishLayer(ParseContext& ctx, const EntryPlan& plan, const SceneNode& node);

}  // namespace zadaradud
