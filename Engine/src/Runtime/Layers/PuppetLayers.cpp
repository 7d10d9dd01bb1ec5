// Not built yet: what others call already does nothing.
#include "Runtime/Layers/PuppetLayers.h"

namespace zadaradud {

void PuppetLayers::DispatchPuppetLayerEvents() {}
void PuppetLayers::EvaluatePuppetPoses() {}
WPPuppetLayer* PuppetLayers::FindPuppetLayer(std::string_view) { return nullptr; }
bool PuppetLayers::HasPuppets() const { return false; }
void PuppetLayers::SetPuppetRootMotion(std::string_view, bool) {}
void PuppetLayers::ForgetLayer(std::string_view) {}
void PuppetLayers::SaveLayer(std::string_view, LayerRestorers&) {}

// Not built yet: for the natives of scripts.
bool PuppetLayers::ApplyPuppetBoneImpulse(std::string_view, std::int32_t, const Vector3d&, const Vector3d&) {
  return {};
}
std::int32_t PuppetLayers::CreatePuppetAnimationLayer(std::string_view, bool, std::string_view, std::string_view,
                                                      bool) {
  return -1;
}
double PuppetLayers::PuppetAnimationControl(std::string_view, std::string_view, std::string_view, double, bool, bool) {
  return {};
}
std::string PuppetLayers::PuppetAnimationLayerName(std::string_view, std::string_view, bool) const { return {}; }
std::int32_t PuppetLayers::PuppetBlendShapeIndex(std::string_view, std::string_view) const { return -1; }
std::optional<float> PuppetLayers::PuppetBlendShapeWeight(std::string_view, std::int32_t) const { return {}; }
std::size_t PuppetLayers::PuppetBoneCount(std::string_view) const { return {}; }
std::int32_t PuppetLayers::PuppetBoneIndex(std::string_view, std::string_view) const { return -1; }
std::int32_t PuppetLayers::PuppetBoneParentIndex(std::string_view, std::int32_t) const { return -1; }
std::optional<Matrix4d> PuppetLayers::PuppetBoneTransform(std::string_view, std::int32_t, PuppetBoneSpace) const {
  return {};
}
bool PuppetLayers::ResetPuppetBoneSimulation(std::string_view, std::int32_t) { return {}; }
bool PuppetLayers::SetPuppetBlendShapeWeight(std::string_view, std::int32_t, float) { return {}; }
bool PuppetLayers::SetPuppetBoneTransform(std::string_view, std::int32_t, PuppetBoneSpace, const Matrix4d&) {
  return {};
}

}  // namespace zadaradud
