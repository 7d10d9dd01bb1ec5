#include "Scene/Parse/Uniforms/PoseUniforms.h"

#include "Scene/Parse/Uniforms/PuppetMorphUniforms.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

constexpr WPUniformInfo kPose{BuiltIn::Bones, BuiltIn::BonesAlpha, BuiltIn::Morphs};

void SendMorphs(const UniformDraw& draw, const PuppetMorphUniforms& morphs) {
  draw.set("g_MorphOffsets", morphs.morphOffsets);
  draw.set("g_MorphWeights", morphs.morphWeights);
  if (morphs.morphBoneTransform.empty()) return;
  draw.set("g_MorphBoneTransform", morphs.morphBoneTransform);
  draw.set("g_MorphBoneRules", morphs.morphBoneRules);
}

}  // namespace

void SendPose(const UniformDraw& draw, std::span<const float> channelWeights) {
  if (!channelWeights.empty()) draw.Send(BuiltIn::BlendMap, [&] { return ShaderValue(channelWeights); });
  if (!draw.data || !draw.data->puppetLayer || !draw.info.HasAny(kPose)) return;

  WPPuppetLayer puppet = draw.data->puppetLayer;
  const std::span<const Matrix4f> bones = puppet.genFrame(draw.scene.runTime);
  if (!bones.empty()) draw.Send(BuiltIn::Bones, [&] { return ShaderValue(bones.front().data, 16 * bones.size()); });
  if (const std::span<const float> alpha = puppet.boneAlpha(); !alpha.empty())
    draw.Send(BuiltIn::BonesAlpha, [&] { return ShaderValue(alpha); });
  if (!draw.info.Has(BuiltIn::Morphs)) return;
  if (const PuppetMorphUniforms* morphs = puppet.morphUniforms(draw.data->morphSelector)) SendMorphs(draw, *morphs);
}

}  // namespace zadaradud
