// The uniforms that the engine fills by itself, worked out from the scene. Builders hand in what a pass needs to know.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/Parse/WPPuppetLayer.h"

namespace zadaradud {

class Scene;
class SceneCamera;
struct SceneVolumetricLight;

// What a layer's builder knows of one pass of one node.
struct WPShaderValueData {
  const SceneVolumetricLight* volumetricLight = nullptr;  // only for the passes that draw one
  SceneNode* layerNode = nullptr;                         // the layer that an effect's pass belongs to
  Vector2f effectTextureScale{2, 2};                      // half of it scales the effect's texture
  Vector2f parallaxDepth;
  SceneNode* ownerNode = nullptr;                                      // whose parallax the draw follows
  std::vector<std::pair<std::uint64_t, std::string>> textureBindings;  // texture slot and render target
  Vector2f altModelScale{1, 1};
  WPPuppetLayer puppetLayer;
  std::int32_t morphSelector = 0;    // the model's mesh whose morphs apply
  std::uint8_t orientationMode = 0;  // how particles face the camera
};

class WPShaderValueUpdater : public IShaderValueUpdater {
 public:
  using WallClock = std::function<std::chrono::system_clock::time_point()>;

  // A layer that hangs on a bone.
  struct PuppetAttachment {
    SceneNode* node = nullptr;
    std::uint32_t bone = 0;
    Matrix4f offset = Matrix4f::Identity();
    std::int32_t attachment = -1;
  };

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
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace zadaradud
