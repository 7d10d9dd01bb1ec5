#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "Scene/SpriteAnimation.h"
#include "Shader/ShaderValue.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class SceneCamera;
class SceneNode;
class WPPuppetLayer;
class WPUniformInfo;

// A layer that hangs on a bone.
struct PuppetAttachment {
  SceneNode* node = nullptr;
  std::uint32_t bone = 0;
  Matrix4f offset = Matrix4f::Identity();
  std::int32_t attachment = -1;
};

// Supplies the uniforms that the engine fills by itself, the ones whose names begin with "g_".
//
// The order of a frame: MouseInput, MouseButtonsInput, FrameBegin, the runtime's tick, BeginDraw, one UpdateUniforms
// per draw, EndDraw, FrameEnd. Everything is called by one thread at a time. A node that is destroyed while the scene
// lives must be forgotten first.
class IShaderValueUpdater {
 public:
  using SetUniform = std::function<void(std::string_view name, const ShaderValue& value)>;
  using Sprites = std::map<std::uint64_t, SpriteAnimation>;  // by texture slot

  virtual ~IShaderValueUpdater() = default;

  virtual void BeginDraw() = 0;
  virtual void EndDraw() = 0;
  virtual void FrameBegin() = 0;
  // After the puppets were posed: moves what hangs on their bones.
  virtual void UpdateAttachmentsAfterPose() = 0;

  // Notes which uniforms the pass reads: one that it only declares costs nothing, and never moves its picture.
  virtual void InitUniforms(SceneNode* node, std::uint32_t pass, const WPUniformInfo& read) = 0;
  // Hands over the value of every uniform that the pass reads, and moves its sprites on.
  virtual void UpdateUniforms(SceneNode* node, std::uint32_t pass, Sprites& sprites, const SetUniform& set) = 0;
  void InitUniforms(SceneNode* node, const WPUniformInfo& read) { InitUniforms(node, 0, read); }
  void UpdateUniforms(SceneNode* node, Sprites& sprites, const SetUniform& set) {
    UpdateUniforms(node, 0, sprites, set);
  }
  virtual void SetRenderTargetBinding(SceneNode* node, std::uint32_t pass, std::uint64_t slot,
                                      std::string_view target) = 0;

  // What may change a draw's uniforms by itself.
  // Bits: 1 time, 2 time of day, 4 pointer, 8 parallax, 16 puppet pose, 32 sound.
  virtual std::uint32_t FrameVaryingUniforms(const SceneNode* node, std::uint32_t pass, std::string_view camera) = 0;

  // Makes the slots of the pass read the shadow atlas, or no longer.
  virtual void SetNodeShadowTargets(SceneNode* node, std::uint32_t pass, std::span<const std::size_t> slots,
                                    bool bind) = 0;

  virtual void RegisterPuppetAttachments(WPPuppetLayer puppet, std::vector<PuppetAttachment> attachments) = 0;
  virtual void RefreshPuppetAttachments(const WPPuppetLayer& puppet) = 0;
  virtual void ForgetPuppetAttachment(const SceneNode* node) = 0;

  // How far the pointer moves what is seen of the layer in this frame. Those who want to meet it ask DrawnPlaceOf.
  virtual Vector2d ParallaxOf(const SceneNode& layer) const = 0;

  // Tells of a copy what the builder told of the original.
  virtual void CopyNodeData(const SceneNode* /*original*/, SceneNode* /*copy*/) {}
  virtual void ForgetNode(const SceneNode* node) = 0;

  virtual bool SetNodeParallaxDepth(SceneNode* node, float x, float y) = 0;
  virtual Vector2f NodeParallaxDepth(const SceneNode* node) const = 0;
  virtual void SetUserMouseParallax(bool on) = 0;
  // Whether the next frame differs although the pointer rests: shaders learn that it stopped, or that a button is no
  // longer new, and the parallax follows it with a delay.
  virtual bool PointerUnderWay() const { return false; }

  virtual void FrameEnd() = 0;
  virtual void MouseInput(double x, double y) = 0;  // a point of the scene's surface
  virtual void MouseButtonsInput(std::uint32_t mask) = 0;
  virtual void SetTexelSize(float width, float height) = 0;
  virtual void SetScreenSize(std::int32_t width, std::int32_t height) = 0;

  // The scene's general settings; whoever reads or changes them writes here.
  bool cameraParallax = false;
  float cameraParallaxAmount = 0.5f;
  float cameraParallaxDelay = 0.1f;
  float cameraParallaxMouseInfluence = 0.5f;
  bool orthographicParallax = true;  // measured on a layer's topmost parent
};

}  // namespace zadaradud
