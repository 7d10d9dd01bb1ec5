#pragma once

#include <cstddef>
#include <span>

#include "Scene/MetalRender/Passes/UnreadWork.h"
#include "Scene/MetalRender/Shortcuts/PassOutcome.h"
#include "Scene/MetalRender/Shortcuts/TradePlan.h"

namespace zadaradud::metal {

// The clears and copies that are for certain draws alone, and can be left out in frames in which those do not run.
// What other shortcuts count on is never left out, so this is planned after them.
class HiddenWork {
 public:
  HiddenWork() = default;  // leaves nothing out
  HiddenWork(const PassList& list, const TradePlan& trades);

  // Of a copy, or of a pass that would only clear.
  bool unread(std::size_t pass, std::span<const PassOutcome> outcomes) const;

 private:
  PassReaders readers_;
};

}  // namespace zadaradud::metal
