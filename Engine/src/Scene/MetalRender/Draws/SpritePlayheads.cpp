#include "Scene/MetalRender/Draws/SpritePlayheads.h"

namespace zadaradud::metal {

void SpritePlayheads::keep(std::span<const PreparedPass> passes) {
  for (const PreparedPass& pass : passes)
    for (const auto& [slot, sheet] : pass.spriteAnimations)
      kept_[pass.material][slot] = {sheet.sceneClock, sheet.ownClock, sheet.commandSerial, sheet.frames.size()};
  std::erase_if(kept_, [](const auto& entry) { return entry.first.expired(); });
}

void SpritePlayheads::resume(PreparedPass& pass) const {
  if (pass.spriteAnimations.empty()) return;
  const auto material = kept_.find(pass.material);
  if (material == kept_.end()) return;
  for (const auto& [slot, kept] : material->second) {
    const auto sheet = pass.spriteAnimations.find(slot);
    if (sheet == pass.spriteAnimations.end() || sheet->second.frames.size() != kept.frameCount) continue;
    sheet->second.sceneClock = kept.sceneClock;
    sheet->second.ownClock = kept.ownClock;
    sheet->second.commandSerial = kept.commandSerial;
  }
}

}  // namespace zadaradud::metal
