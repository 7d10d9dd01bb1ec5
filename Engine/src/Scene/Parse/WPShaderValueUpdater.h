// The uniforms that the engine fills by itself, worked out from the scene. Builders hand in what a pass needs to know.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/Parse/Layers/PuppetFollowers.h"
#include "Scene/Parse/Uniforms/LightPacking.h"
#include "Scene/Parse/Uniforms/UniformDraw.h"
#include "Scene/Parse/Uniforms/UniformRecords.h"
#include "Scene/Parse/Uniforms/WPShaderValueData.h"

namespace zadaradud {

class Scene;
class SceneCamera;
namespace audio {
struct AudioSpectrumSnapshot;
}

class WPShaderValueUpdater : public IShaderValueUpdater {
 public:
  using WallClock = std::function<std::chrono::system_clock::time_point()>;

  using PuppetAttachment = zadaradud::PuppetAttachment;

  // The scene owns the updater.
  WPShaderValueUpdater(Scene& scene, WallClock wallClock);
  ~WPShaderValueUpdater() override;

  void SetNodeData(SceneNode* node, std::uint32_t pass, const WPShaderValueData& data);
  void SetNodeData(SceneNode* node, const WPShaderValueData& data) { SetNodeData(node, 0, data); }
  void SetNodeShadowTargets(SceneNode* node, std::uint32_t pass, std::span<const std::size_t> slots, bool bind);

  void RegisterPuppetAttachments(WPPuppetLayer puppet, std::vector<PuppetAttachment> attachments);
  void RefreshPuppetAttachments(const WPPuppetLayer& puppet);
  void ForgetPuppetAttachment(const SceneNode* node);
  void RegisterPuppetTextureChannels(WPPuppetLayer puppet, SceneNode* source, SceneNode* painter,
                                     std::size_t channelCount);

  Matrix4d ModelForProjection(SceneNode* node, const SceneCamera& camera);
  Vector2d CursorParallaxOffset(SceneNode* node, const SceneCamera& camera);

  void BeginDraw() override;
  void EndDraw() override;
  void FrameBegin() override;
  void UpdateAttachmentsAfterPose() override;
  void SceneDrawWithoutUniforms(SceneNode* node, std::uint32_t pass, std::string_view camera) override;
  using IShaderValueUpdater::InitUniforms;
  using IShaderValueUpdater::UpdateUniforms;
  void InitUniforms(SceneNode* node, std::uint32_t pass, const HasUniform& has) override;
  void UpdateUniforms(SceneNode* node, std::uint32_t pass, Sprites& sprites, const SetUniform& set) override;
  void SetRenderTargetBinding(SceneNode* node, std::uint32_t pass, std::uint64_t slot,
                              std::string_view target) override;
  std::uint32_t FrameVaryingUniforms(const SceneNode* node, std::uint32_t pass, std::string_view camera) override;
  DrawTransformInputs TransformInputs(const SceneNode* node, std::uint32_t pass, std::string_view camera,
                                      const HasUniform& has) override;
  std::uint64_t LightStateHash(const SceneNode* node, std::uint32_t pass) override;
  std::uint64_t PointerStateHash(const SceneNode* node, std::uint32_t pass, std::string_view camera) override;
  std::pair<std::uint64_t, bool> AudioStateHash(const SceneNode* node, std::uint32_t pass) override;
  void ForgetNode(const SceneNode* node) override;
  bool SetNodeParallaxDepth(SceneNode* node, float x, float y) override;
  Vector2f NodeParallaxDepth(const SceneNode* node) const override;
  void SetUserMouseParallax(bool on) override;
  void FrameEnd() override;
  void MouseInput(double x, double y) override;
  void MouseButtonsInput(std::uint32_t mask) override;
  void SetTexelSize(float width, float height) override;
  void SetScreenSize(std::int32_t width, std::int32_t height) override;

  // The scene's general settings; whoever reads or changes them writes here.
  bool cameraParallax = false;
  float cameraParallaxAmount = 0.5f;
  float cameraParallaxDelay = 0.1f;
  float cameraParallaxMouseInfluence = 0.5f;
  bool orthographicParallax = true;  // measured on a layer's topmost parent

 private:
  const SceneCamera* CameraNamed(std::string_view name) const;  // the main camera for an empty name
  static const SceneMaterial* MaterialOf(const SceneNode& node, std::uint32_t pass);
  static bool ReadsBackground(const SceneMaterial& material);
  const audio::AudioSpectrumSnapshot& Sound() const;

  // PointerParallax.cpp. Picking asks for the depth and offset of the layer itself, drawing for those of the draw.
  bool FollowsPointer() const;
  bool LeavesParallaxToFollowers(const SceneNode& node, const WPShaderValueData* data) const;
  const SceneNode& ParallaxRoot(const SceneNode& node, const WPShaderValueData* data) const;
  Vector2f EffectiveParallaxDepth(const SceneNode& node, const WPShaderValueData* data, bool forPicking) const;
  bool KnowsParallaxOf(const SceneNode& node) const;
  void SetRecordedDepth(SceneNode& node, const Vector2f& depth);
  Vector2d DrawParallaxOffset(const SceneNode& node, const SceneCamera& camera, const WPShaderValueData* data,
                              bool forPicking) const;
  bool IsSceneParallaxDraw(const SceneNode& node, const SceneCamera& camera, const WPShaderValueData* data) const;
  void KeepParallaxOffset(SceneNode& node, const SceneCamera& camera, const WPShaderValueData* data,
                          bool readsBackground, const Vector2d& offset) const;
  Vector2f ParallaxPosition() const;

  // UpdateUniforms.cpp
  Vector2d MoveWithPointer(const UniformDraw& draw, SceneNode& node) const;

  // UniformInputs.cpp
  Vector2f MovedDepth(const SceneNode& node, std::uint32_t pass, std::string_view camera,
                      const UniformRecords::Draw& record) const;

  Scene& scene_;
  const WallClock wallClock_;
  UniformRecords records_;
  UniformFrameState frame_;
  LightPacking lights_;
  PuppetFollowers puppetFollowers_;
  Vector2f pointerInput_{0.5f, 0.5f};  // taken over when the next frame begins
  bool userMouseParallax_ = true;
};

}  // namespace zadaradud
