#pragma once

#include <cstdint>
#include <string_view>

namespace zadaradud {

struct CursorTargetRecord;

// What the cursor has done to one script so far. It lies beside the script, and outlives every call of it.
struct CursorListener {
  std::string_view layer;  // the script's; empty for none
  bool hovered = false;
  std::uint32_t pressed = 0;  // the buttons that went down over the layer, and not up since
  bool ended = false;         // by one of its own handlers, say

  // For CursorEvents, which looks the layer up again only when targets have come or gone.
  const CursorTargetRecord* target = nullptr;
  std::uint64_t targetsRevision = 0;
};

}  // namespace zadaradud
