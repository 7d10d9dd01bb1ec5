// What becomes of the contents of render targets, once the order of the passes is known.
#pragma once

#include <string>
#include <unordered_set>

namespace zadaradud {

class GraphRecorder;
class Scene;

// Marks the targets that are read before a frame writes them, so that the renderer keeps them from frame to frame.
// directKeys are layer composites that others read without a copy.
void KeepCarriedOverTargets(Scene& scene, const GraphRecorder& recorder,
                            const std::unordered_set<std::string>& directKeys);

// Decides for every draw whether it clears its target, keeps what is there, or does not care, and with how many
// samples it draws. hiddenMeshBeforeOutput: what would have begun the picture is hidden at the moment.
void DecideLoadActions(const Scene& scene, const GraphRecorder& recorder, bool hiddenMeshBeforeOutput);

}  // namespace zadaradud
