#include "Scene/Uniforms/SpriteUniforms.h"

#include <algorithm>
#include <cmath>

#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/WPUniformInfo.h"

namespace zadaradud {
namespace {

void CarryOutCommand(const SceneNode& node, SpriteAnimation& sprite) {
  if (sprite.commandSerial == node.spriteCommandSerial) return;
  sprite.commandSerial = node.spriteCommandSerial;
  if (node.spriteCommandHold) {
    sprite.ownClock = sprite.sceneClock;
    return;
  }
  const auto last = static_cast<std::int64_t>(sprite.frames.size()) - 1;
  const std::int64_t frame = std::clamp(node.spriteCommandFrame, std::int64_t{0}, last);
  const double duration = sprite.frames[static_cast<std::size_t>(frame)].frameTime;
  sprite.ownClock = {frame, duration > 0 && std::isfinite(duration) ? duration : 0};
}

}  // namespace

void UpdateSprites(const Scene& scene, SceneNode& node, IShaderValueUpdater::Sprites& sprites,
                   const IShaderValueUpdater::SetUniform& set) {
  const bool plays = node.spritePlaying && node.spriteRate > 0 && node.spriteRate < 1'000'000;
  const double ownStep = plays ? scene.frameTime * node.spriteRate : 0;
  bool reported = false;
  for (auto& [slot, sprite] : sprites) {
    if (sprite.frames.empty() || slot >= kTextureSlots) continue;
    CarryOutCommand(node, sprite);
    const SpriteFrame frame = sprite.Present(scene.frameTime, node.spriteControlled, ownStep);
    if (!reported) {
      node.spriteFrame = static_cast<double>(sprite.ownClock.frame);
      node.spriteFrameKnown = true;
      node.spriteAppliedSerial = sprite.commandSerial;
      reported = true;
    }
    const TextureUniformNames& names = TextureUniforms(slot);
    set(names.rotation, {frame.uAxisX, frame.uAxisY, frame.vAxisX, frame.vAxisY});
    set(names.translation, {frame.x, frame.y});
  }
}

}  // namespace zadaradud
