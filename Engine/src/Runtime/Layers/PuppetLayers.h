// The puppets of the scene: posed once per frame, and open to scripts by animation layer, bone and blend shape.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Runtime/Layers/LayerRestorers.h"
#include "Scene/Puppet/WPPuppetLayer.h"
#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneRuntimeContext;

enum class PuppetBoneSpace { World = 0, Local = 1 };

class PuppetLayers {
 public:
  explicit PuppetLayers(SceneRuntimeContext& context) : context_(context) {}

  void RegisterPuppetLayer(std::string layer, WPPuppetLayer puppet);
  WPPuppetLayer* FindPuppetLayer(std::string_view layer);  // null for none
  void SetPuppetRootMotion(std::string_view layer, bool on);

  bool HasPuppets() const { return !puppetLayers_.empty(); }
  // Also moves the layers that walk, and those that hang on bones.
  void EvaluatePuppetPoses();
  // Tells scripts which animation layers have finished, and then removes those that were to play once.
  void DispatchPuppetLayerEvents();

  // The verbs of the script library, on the animation layer that the target names.
  double PuppetAnimationControl(std::string_view layer, std::string_view target, std::string_view verb,
                                std::optional<double> value, bool bySerial);
  std::string PuppetAnimationLayerName(std::string_view layer, std::string_view target, bool bySerial) const;
  // The new animation layer's serial, or -1.
  std::int32_t CreatePuppetAnimationLayer(std::string_view layer, bool descriptionIsJson, std::string_view animation,
                                          std::string_view options, bool removeWhenFinished);

  std::size_t PuppetBoneCount(std::string_view layer) const;
  std::int32_t PuppetBoneIndex(std::string_view layer, std::string_view bone) const;  // -1 for none
  std::int32_t PuppetBoneParentIndex(std::string_view layer, std::int32_t bone) const;
  std::optional<Matrix4d> PuppetBoneTransform(std::string_view layer, std::int32_t bone, PuppetBoneSpace space) const;
  bool SetPuppetBoneTransform(std::string_view layer, std::int32_t bone, PuppetBoneSpace space, const Matrix4d& m);
  bool ApplyPuppetBoneImpulse(std::string_view layer, std::int32_t bone, const Vector3d& linear,
                              const Vector3d& angular);
  bool ResetPuppetBoneSimulation(std::string_view layer, std::int32_t bone);

  std::int32_t PuppetBlendShapeIndex(std::string_view layer, std::string_view shape) const;  // -1 for none
  std::optional<float> PuppetBlendShapeWeight(std::string_view layer, std::int32_t shape) const;
  bool SetPuppetBlendShapeWeight(std::string_view layer, std::int32_t shape, float weight);

  // For LayerRegistration.
  void ForgetLayer(std::string_view layer);
  void SaveLayer(std::string_view layer, LayerRestorers& restorers);

 private:
  WPPuppetLayer PuppetOf(std::string_view layer) const;  // the empty handle for none

  SceneRuntimeContext& context_;
  StringMap<WPPuppetLayer> puppetLayers_;
  std::vector<WPPuppetLayer::RootMotionStep> steps_;  // kept for its room
};

}  // namespace zadaradud
