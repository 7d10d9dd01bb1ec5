#pragma once

namespace zadaradud::metal {

// What a pass comes to in one frame. Known for all passes before the first one is encoded.
struct PassOutcome {
  bool kept = false;        // what it would draw is there, or of no use: it does nothing, whatever follows here
  bool clears = false;      // begins with a clear
  bool draws = false;       // has something to show
  bool overwrites = false;  // and that covers every pixel of the target

  bool renders() const { return !kept && (clears || draws); }
  bool replacesTarget() const { return !kept && (clears || overwrites); }
};

}  // namespace zadaradud::metal
