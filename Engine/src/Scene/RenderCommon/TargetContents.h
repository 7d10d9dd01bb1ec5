// What becomes of the contents of render targets, once the order of the passes is known.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_set>

#include "Platform/Gpu/Types.h"

namespace zadaradud {

class GraphRecorder;
class Scene;
struct SceneRenderTarget;

// What a frame has done to a target so far.
struct TargetHistory {
  bool written = false;
  bool cleared = false;        // to transparent, and nothing drawn since
  bool singleSampled = false;  // its content exists with one sample only
};

// A draw that goes on with what its target holds, or does not. The pictures of the scene and of its mirror begin with
// the scene's colour, or with the last frame's picture; all others with nothing.
struct NextDraw {
  const SceneRenderTarget* target = nullptr;  // null when nothing describes it
  bool picture = false;                       // of the scene or its mirror
  bool loadsPicture = false;                  // also when it is the first to draw there
  bool beginsEffect = false;                  // the first draw of an effect into that target
  std::uint32_t samples = 1;                  // if that is left to it
};

// Decides what becomes of the target's content, and with how many samples the draw is done; notes that it was.
gpu::Load BeginDraw(const Scene& scene, NextDraw& draw, TargetHistory& history);

// Marks the targets that are read before a frame writes them, so that the renderer keeps them from frame to frame.
// directKeys are layer composites that others read without a copy.
void KeepCarriedOverTargets(Scene& scene, const GraphRecorder& recorder,
                            const std::unordered_set<std::string>& directKeys);

// Decides for every draw whether it clears its target, keeps what is there, or does not care, and with how many
// samples it draws. hiddenMeshBeforeOutput: what would have begun the picture is hidden at the moment.
void DecideLoadActions(const Scene& scene, const GraphRecorder& recorder, bool hiddenMeshBeforeOutput);

}  // namespace zadaradud
