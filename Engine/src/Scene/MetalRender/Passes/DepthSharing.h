#pragma once

#include <span>

#include "Scene/MetalRender/Passes/ScenePassDescription.h"

namespace zadaradud::metal {

// Lets draws without depth test keep their target's depth attached where they stand between draws that test it, so that
// the whole run stays one render pass. Not when layers are sorted while the scene runs: the runs would not last.
void ShareDepthAttachments(std::span<ScenePassDescription> passes, bool transparentSorting);

}  // namespace zadaradud::metal
