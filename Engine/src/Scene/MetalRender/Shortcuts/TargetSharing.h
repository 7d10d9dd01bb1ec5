#pragma once

#include <string>

#include "Scene/MetalRender/Shortcuts/PassList.h"

namespace zadaradud::metal {

// Most targets hold a picture only from their clear to their last reader. Those of one shape whose times do not meet
// can take turns in one texture. The answer leads from each target that needs none of its own to the one that has it.
StringMap<std::string> PlanTargetSharing(const PassList& list);

}  // namespace zadaradud::metal
