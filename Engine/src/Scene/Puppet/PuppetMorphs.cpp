#include "Scene/Puppet/PuppetMorphs.h"

#include <algorithm>

#include "Scene/Puppet/PoseMath.h"

namespace zadaradud {
namespace {

constexpr std::size_t kMostShapes = 11;

void WriteModifier(const PuppetMorphShapeInfo& shape, std::span<const Matrix4f> modelBones, std::size_t position,
                   PuppetMorphUniforms& uniforms) {
  Matrix4f intoBone = Matrix4f::Identity();
  if (shape.bone < modelBones.size())
    if (const Matrix4d bone = Widened(modelBones[shape.bone]); std::abs(Determinant(Linear(bone))) > 1e-12)
      StoreIfFinite(intoBone, Inverse(bone).Cast<float>());
  std::ranges::copy(intoBone.data, uniforms.morphBoneTransform.data() + 16 * position);
  const float rules[] = {shape.ruleFlags & 0x2 ? 1.0f : 0.0f, shape.ruleValues[0], shape.ruleValues[1]};
  std::ranges::copy(rules, uniforms.morphBoneRules.data() + 3 * position);
}

}  // namespace

PuppetMorphState::Mesh::Mesh(const PuppetMorphMeshInfo& info, bool withModifiers)
    : weights(info.shapes.size()), active(info.shapes.size()) {
  overrides.reserve(weights.size());
  if (!withModifiers || !info.modifiers || info.shapes.empty()) return;
  const std::vector<Matrix4f> unmoved(kMostShapes, Matrix4f::Identity());
  uniforms.morphBoneTransform = {unmoved.front().data, 16 * kMostShapes};
  uniforms.morphBoneRules.Assign(std::array<float, 3 * kMostShapes>{});
}

void PuppetMorphState::Mesh::SetWeight(std::size_t shape, float weight) {
  weights[shape] = weight;
  active[shape] = std::abs(weight) >= kSmallestWeight;
  dirty = true;
}

void PuppetMorphState::Mesh::Override(std::uint32_t shape, float weight) {
  SetWeight(shape, weight);
  std::erase_if(overrides, [shape](const auto& known) { return known.first == shape; });
  overrides.emplace_back(shape, weight);
}

const PuppetMorphUniforms& PuppetMorphState::Mesh::Uniforms(const PuppetMorphMeshInfo& info,
                                                            std::span<const Matrix4f> modelBones) {
  if (!std::exchange(dirty, false)) return uniforms;
  std::array<std::uint32_t, kMostShapes> used{};
  std::size_t count = 0;
  for (std::uint32_t shape = 0; shape < weights.size() && count < kMostShapes; ++shape) {
    if (!active[shape]) continue;
    std::size_t at = count++;
    for (; at > 0 && weights[used[at - 1]] < weights[shape]; --at) used[at] = used[at - 1];
    used[at] = shape;
  }

  std::array<float, 1 + kMostShapes> offsets{static_cast<float>(count)}, strengths{info.sectionValue};
  for (std::size_t k = 0; k < count; ++k) {
    offsets[1 + k] = static_cast<float>(std::uint64_t{used[k]} * info.vertexCount);
    strengths[1 + k] = weights[used[k]];
    if (!uniforms.morphBoneTransform.empty()) WriteModifier(info.shapes[used[k]], modelBones, k, uniforms);
  }
  uniforms.morphOffsets.Assign(offsets);
  uniforms.morphWeights.Assign(strengths);
  return uniforms;
}

}  // namespace zadaradud
