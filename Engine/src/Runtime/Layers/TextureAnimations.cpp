#include "Runtime/Layers/TextureAnimations.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

void GoToFrame(SceneNode& node, std::int64_t frame) {
  ++node.spriteCommandSerial;
  node.spriteCommandHold = false;
  node.spriteCommandFrame = frame;
}

// From the frame that it shows now, the sheet plays by a clock of its own.
void LeaveSceneClock(SceneNode& node) {
  if (node.spriteControlled) return;
  GoToFrame(node, 0);
  node.spriteCommandHold = true;
  node.spriteControlled = true;
}

}  // namespace

std::optional<TextureAnimationInfo> TextureAnimations::NodeTextureAnimation(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  const std::shared_ptr<SceneMaterial> material = node && node->mesh ? node->mesh->FirstMaterial() : nullptr;
  if (!material || !context_.scene) return std::nullopt;
  for (const std::string& textureName : material->textures) {
    const SceneTexture* const texture = Find(context_.scene->textures, textureName);
    if (!texture || texture->sprite.frames.empty()) continue;
    TextureAnimationInfo info{textureName, texture->sprite.frames.size()};
    for (const SpriteFrame& frame : texture->sprite.frames)
      if (std::isfinite(frame.frameTime) && frame.frameTime > 0) info.duration += frame.frameTime;
    if (info.duration > 0) info.fps = static_cast<double>(info.frameCount) / info.duration;
    return info;
  }
  return std::nullopt;
}

double TextureAnimations::NodeTextureAnimationFrame(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  if (!node) return 0;
  if (node->spriteCommandSerial != node->spriteAppliedSerial && !node->spriteCommandHold)
    return static_cast<double>(node->spriteCommandFrame);
  return node->spriteFrameKnown ? node->spriteFrame : 0;
}

bool TextureAnimations::SetNodeTextureFrame(std::string_view name, double frame) {
  SceneNode* const node = context_.nodes->FindNode(name);
  if (!node || !std::isfinite(frame)) return false;
  constexpr double kFarthest = 9e15;
  GoToFrame(*node, static_cast<std::int64_t>(std::clamp(frame, -kFarthest, kFarthest)));
  if (!node->spriteControlled) node->spriteControlled = node->spritePlaying = true;
  return true;
}

bool TextureAnimations::PlayNodeTextureAnimation(std::string_view name) {
  SceneNode* const node = context_.nodes->FindNode(name);
  if (node) node->spritePlaying = true;
  return node != nullptr;
}

bool TextureAnimations::PauseNodeTextureAnimation(std::string_view name) {
  SceneNode* const node = context_.nodes->FindNode(name);
  if (!node) return false;
  LeaveSceneClock(*node);
  node->spritePlaying = false;
  return true;
}

bool TextureAnimations::StopNodeTextureAnimation(std::string_view name) {
  return SetNodeTextureFrame(name, 0) && PauseNodeTextureAnimation(name);
}

bool TextureAnimations::JoinNodeTextureAnimation(std::string_view name) {
  SceneNode* const node = context_.nodes->FindNode(name);
  if (node) node->spriteControlled = false;
  return node != nullptr;
}

bool TextureAnimations::NodeTextureAnimationPlaying(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  return node && (!node->spriteControlled || node->spritePlaying);
}

double TextureAnimations::NodeTextureAnimationRate(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  return node ? node->spriteRate : 1;
}

bool TextureAnimations::SetNodeTextureAnimationRate(std::string_view name, double rate) {
  SceneNode* const node = context_.nodes->FindNode(name);
  if (!node || !std::isfinite(rate)) return false;
  node->spriteRate = rate;
  if (rate != 1) LeaveSceneClock(*node);
  return true;
}

}  // namespace zadaradud
