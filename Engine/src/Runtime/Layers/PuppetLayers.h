// The puppets of the scene: posed once per frame, and open to scripts by animation layer, bone and blend shape.
//
// Not built yet: what others call already does nothing, and the rest is only declared.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "Runtime/Layers/LayerRestorers.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class SceneRuntimeContext;
class WPPuppetLayer;

enum class PuppetBoneSpace { World = 0, Local = 1 };

class PuppetLayers {
 public:
  explicit PuppetLayers(SceneRuntimeContext& context) : context_(context) {}

  void RegisterPuppetLayer(std::string layer, WPPuppetLayer puppet);
  WPPuppetLayer* FindPuppetLayer(std::string_view layer);  // null for none
  void SetPuppetRootMotion(std::string_view layer, bool on);

  bool HasPuppets() const;
  void EvaluatePuppetPoses();
  void DispatchPuppetLayerEvents();

  // The verbs of the script library, on the animation layer that the target names.
  double PuppetAnimationControl(std::string_view layer, std::string_view target, std::string_view verb, double value,
                                bool hasValue, bool bySerial);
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
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
