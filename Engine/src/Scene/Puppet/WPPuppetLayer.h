// One layer's play of a puppet: its animation layers, the pose they give, and what scripts and physics do to it.
// A small handle: copies share the state. Without a puppet every operation does nothing and gives a neutral answer.
// Made on the thread that builds the scene, and from then on used by the one that ticks it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

struct PuppetLayerState;
struct PuppetMorphUniforms;
struct SceneForceState;
struct WPPuppet;

class WPPuppetLayer {
 public:
  enum class CompositionKind : std::int32_t { Image = 0, Model = 1 };

  // How an animation is played, as a scene or a script asks for it.
  struct AnimationLayer {
    std::int32_t animation = 0;
    double rate = 1.0;
    double blend = 1.0;
    bool visible = true;
    double time = 0;  // seconds
    std::int32_t id = 0;
    std::string name;
    bool additive = false;
    bool blendIn = false;
    bool blendOut = false;
    double blendTime = 0.5;  // seconds
    bool playing = true;
  };

  struct Layer;

  struct LayerPlacement {
    bool autosort = false;
    std::optional<double> index;
  };

  struct FinishedLayer {
    std::int32_t serial = 0;
    bool removed = false;
  };

  // Where an attachment hangs while the puppet is at rest.
  struct AttachmentBinding {
    std::int32_t bone = 0;
    Matrix4f placement = Matrix4f::Identity();
  };

  struct RootMotionStep {
    Vector3d translation;
    double yaw = 0;  // radians
  };

  WPPuppetLayer() = default;
  WPPuppetLayer(std::shared_ptr<const WPPuppet> puppet, CompositionKind kind);

  const std::shared_ptr<const WPPuppet>& puppet() const { return puppet_; }
  explicit operator bool() const { return puppet_ != nullptr; }
  friend bool operator==(const WPPuppetLayer& a, const WPPuppetLayer& b) { return a.state_ == b.state_; }

  // Frames: a matrix per bone, at the scene's time in seconds. Asking again for the same time costs nothing.
  void prepared(std::span<const AnimationLayer> layers);
  std::span<const Matrix4f> genFrame(double time);
  std::span<const Matrix4f> lastFrame() const;
  void invalidatePose();
  std::span<const float> boneAlpha() const;

  // Animation layers by index, 0 at the bottom. A serial stays with a layer while others come and go.
  std::int32_t createLayer(const AnimationLayer& layer, const LayerPlacement& placement, bool removeWhenFinished);
  bool destroyLayer(int index);
  bool destroyLayersNamed(std::string_view name);
  std::int32_t findLayer(std::string_view name, bool bySerial) const;
  std::size_t layerCount() const;
  Layer* layerAt(int index) const;  // null for none
  std::string layerName(int index) const;
  std::int32_t layerSerial(int index) const;
  std::optional<std::int32_t> animationIdNamed(std::string_view name) const;
  std::vector<FinishedLayer> takeFinishedLayers();
  void removeEndedLayers();

  bool play(int index);
  bool pause(int index);
  bool stop(int index);
  bool isPlaying(int index) const;
  double frame(int index) const;
  bool setFrame(int index, double frame);
  double frameCount(int index) const;
  double fps(int index) const;
  double rate(int index) const;
  bool setRate(int index, double rate);
  double blend(int index) const;
  bool setBlend(int index, double blend);
  bool visible(int index) const;
  bool setVisible(int index, bool visible);
  bool additive(int index) const;
  bool setAdditive(int index, bool additive);
  bool blendIn(int index) const;
  bool setBlendIn(int index, bool on);
  bool blendOut(int index) const;
  bool setBlendOut(int index, bool on);
  double blendTime(int index) const;
  bool setBlendTime(int index, double seconds);

  // Bones, as scripts reach them. What they set holds until the next frame; a local matrix takes the children along.
  std::size_t boneCount() const;
  std::int32_t boneIndex(std::string_view name) const;
  std::int32_t boneParent(std::int32_t bone) const;
  std::span<const Matrix4f> modelBones() const;
  std::span<const Matrix4f> localBones() const;
  bool setModelBone(std::int32_t bone, const Matrix4f& m);
  bool setLocalBone(std::int32_t bone, const Matrix4f& m);

  std::int32_t attachmentIndex(std::string_view name) const;
  std::optional<AttachmentBinding> attachmentBinding(std::int32_t attachment) const;
  std::optional<Matrix4f> attachmentTransform(std::int32_t attachment) const;  // in the current pose

  // The topmost hit box that a line through the world meets.
  std::optional<std::string> hitBoxName(const Matrix4d& layerWorld, const Vector3d& origin,
                                        const Vector3d& direction) const;

  std::int32_t blendShapeIndex(std::string_view name) const;
  std::optional<float> blendShapeWeight(std::int32_t shape) const;
  bool setBlendShapeWeight(std::int32_t shape, float weight);
  const PuppetMorphUniforms* morphUniforms(std::int32_t mesh) const;  // null for none
  void textureChannelWeights(double time, std::span<float> weights);

  // Physics.
  bool simulates() const;
  void setLayerWorld(const Matrix4d& world);
  bool usesSceneForces() const;
  void setSceneForces(std::shared_ptr<const SceneForceState> forces);
  bool applyBoneImpulse(std::int32_t bone, const Vector3d& linear, const Vector3d& angular);
  bool resetBoneSimulation(std::int32_t bone);

  void setRootMotion(bool on);
  bool rootMotion() const;
  // Replaces the steps by those since the last call. The two lists trade their room, so that no frame allocates.
  void takeRootMotion(std::vector<RootMotionStep>& steps);

 private:
  using State = PuppetLayerState;

  Layer makeLayer(const AnimationLayer& wanted);
  void updateInterpolation(double time);
  void updateWeights();
  bool holdBone(bool local, std::int32_t bone, const Matrix4f& m);
  void applyBoneWrite(bool local, std::size_t bone, const Matrix4f& m);

  std::shared_ptr<State> state_;
  std::shared_ptr<const WPPuppet> puppet_;
};

}  // namespace zadaradud
