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
void WPPuppetLayer::setLayerWorld(const Matrix4d&) {}

}  // namespace zadaradud
