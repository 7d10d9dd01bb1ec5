// The uniforms that the engine fills by itself, worked out from the scene. Builders hand in what a pass needs to know.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/Uniforms/UniformFrame.h"
#include "Scene/Uniforms/UniformRecords.h"
#include "Scene/Uniforms/WPShaderValueData.h"

namespace zadaradud {

class Scene;
class SceneCamera;

class WPShaderValueUpdater : public IShaderValueUpdater {
 public:
  using WallClock = std::function<std::chrono::system_clock::time_point()>;

  using PuppetAttachment = zadaradud::PuppetAttachment;

  // The scene owns the updater.
  WPShaderValueUpdater(Scene& scene, WallClock wallClock);
  ~WPShaderValueUpdater() override;

  void SetNodeData(SceneNode* node, std::uint32_t pass, const WPShaderValueData& data);
  void SetNodeData(SceneNode* node, const WPShaderValueData& data) { SetNodeData(node, 0, data); }
  void SetNodeShadowTargets(SceneNode* node, std::uint32_t pass, std::span<const std::size_t> slots,
                            bool bind) override;

  void RegisterPuppetAttachments(WPPuppetLayer puppet, std::vector<PuppetAttachment> attachments) override;
  void RefreshPuppetAttachments(const WPPuppetLayer& puppet) override;
  void ForgetPuppetAttachment(const SceneNode* node) override;
  void RegisterPuppetTextureChannels(WPPuppetLayer puppet, SceneNode* source, SceneNode* painter,
                                     std::size_t channelCount);

  Vector2d ParallaxOf(const SceneNode& layer) const override;

  void BeginDraw() override;
  void EndDraw() override;
  void FrameBegin() override;
  void UpdateAttachmentsAfterPose() override;
  using IShaderValueUpdater::InitUniforms;
  using IShaderValueUpdater::UpdateUniforms;
  void InitUniforms(SceneNode* node, std::uint32_t pass, const WPUniformInfo& declared) override;
  void UpdateUniforms(SceneNode* node, std::uint32_t pass, Sprites& sprites, const SetUniform& set) override;
  void SetRenderTargetBinding(SceneNode* node, std::uint32_t pass, std::uint64_t slot,
                              std::string_view target) override;
  std::uint32_t FrameVaryingUniforms(const SceneNode* node, std::uint32_t pass, std::string_view camera) override;
  void CopyNodeData(const SceneNode* original, SceneNode* copy) override;
  void ForgetNode(const SceneNode* node) override;
  bool SetNodeParallaxDepth(SceneNode* node, float x, float y) override;
  Vector2f NodeParallaxDepth(const SceneNode* node) const override;
  void SetUserMouseParallax(bool on) override;
  bool PointerUnderWay() const override;
  void FrameEnd() override;
  void MouseInput(double x, double y) override;
  void MouseButtonsInput(std::uint32_t mask) override;
  void SetTexelSize(float width, float height) override;
  void SetScreenSize(std::int32_t width, std::int32_t height) override;

 private:
  // PointerParallax.cpp
  bool FollowsPointer() const;
  bool LeavesParallaxToFollowers(const SceneNode& owner, const WPShaderValueData* data) const;
  const SceneNode& ParallaxRoot(const SceneNode& owner) const;
  const WPShaderValueData* ParallaxDataOf(const SceneNode& node) const;  // null for what is not drawn
  Vector2f EffectiveParallaxDepth(const SceneNode& owner, const SceneNode& root, const WPShaderValueData* data) const;
  void SetRecordedDepth(SceneNode& node, const Vector2f& depth);
  Vector3d ParallaxOffset(const SceneNode& owner, const WPShaderValueData* data, const Vector3d& eye) const;
  Vector3d DrawParallax(const SceneNode& node, const WPShaderValueData* data, bool readsBackground) const;
  const SceneNode* CarrierOf(const SceneNode& layer) const;
  // How deep the draw lies; nothing when it stays where it is.
  std::optional<Vector2f> ParallaxMovesDraw(const SceneNode& node, std::uint32_t pass, std::string_view camera,
                                            const UniformRecords::Draw& record) const;
  Vector2f ParallaxPosition() const;

  Vector2f SmoothedPointerAfter(double step) const;

  Scene& scene_;
  const WallClock wallClock_;
  UniformRecords records_;
  UniformFrame frame_;
  Vector2f pointerInput_{0.5f, 0.5f};  // taken over when the next frame begins
  bool userMouseParallax_ = true;
};

}  // namespace zadaradud
