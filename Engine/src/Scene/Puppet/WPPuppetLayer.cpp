// No puppet is posed yet: every layer answers as one without a puppet.
#include "Scene/Puppet/WPPuppetLayer.h"

#include <algorithm>

namespace zadaradud {

std::span<const Matrix4f> WPPuppetLayer::genFrame(double) { return {}; }
std::span<const Matrix4f> WPPuppetLayer::lastFrame() const { return {}; }
std::span<const float> WPPuppetLayer::boneAlpha() const { return {}; }
const PuppetMorphUniforms* WPPuppetLayer::morphUniforms(std::int32_t) const { return nullptr; }
void WPPuppetLayer::textureChannelWeights(double, std::span<float> weights) const { std::ranges::fill(weights, 0.0f); }
bool WPPuppetLayer::simulates() const { return false; }
std::int32_t WPPuppetLayer::attachmentIndex(std::string_view) const { return -1; }
std::optional<WPPuppetLayer::AttachmentBinding> WPPuppetLayer::attachmentBinding(std::int32_t) const { return {}; }
std::optional<Matrix4f> WPPuppetLayer::attachmentTransform(std::int32_t) const { return {}; }
std::optional<std::string> WPPuppetLayer::hitBoxName(const Matrix4d&, const Vector3d&, const Vector3d&) const {
  return {};
}
bool WPPuppetLayer::usesSceneForces() const { return false; }
void WPPuppetLayer::setSceneForces(std::shared_ptr<const SceneForceState>) {}
void WPPuppetLayer::setLayerWorld(const Matrix4d&) {}

}  // namespace zadaradud
