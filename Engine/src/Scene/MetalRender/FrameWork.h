#pragma once

#include <cstdint>

namespace zadaradud::metal {

// What the passes of one frame came to.
struct FrameWork {
  // Done.
  std::uint32_t renderPasses = 0;
  std::uint32_t draws = 0;
  std::uint32_t blits = 0;
  std::uint32_t settlings = 0;  // of the blits, those that gave a traded source its picture back

  // Copies for which textures changed owners instead.
  std::uint32_t feedbackSwaps = 0;
  std::uint32_t pooledTrades = 0;
  std::uint32_t copyTrades = 0;

  // Left out.
  std::uint32_t keptPasses = 0;    // their target still held the picture, or those that show it did
  std::uint32_t unseenPasses = 0;  // nobody looks at the result
  std::uint32_t noopDraws = 0;
  std::uint32_t overwrittenLoads = 0;

  bool changedATarget() const { return renderPasses + blits + feedbackSwaps + pooledTrades + copyTrades != 0; }
};

}  // namespace zadaradud::metal
