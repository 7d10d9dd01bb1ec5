#include "Scene/Uniforms/PoseUniforms.h"

#include "Scene/Puppet/PuppetMorphs.h"
#include "Scene/Scene.h"
#include "Scene/Uniforms/UniformDraw.h"
#include "Scene/Uniforms/UniformFrame.h"

namespace zadaradud {
namespace {

void SendMorphs(const UniformDraw& draw, const PuppetMorphUniforms& morphs) {
  draw.set("g_MorphOffsets", morphs.morphOffsets);
  draw.set("g_MorphWeights", morphs.morphWeights);
  if (morphs.morphBoneTransform.empty()) return;
  draw.set("g_MorphBoneTransform", morphs.morphBoneTransform);
  draw.set("g_MorphBoneRules", morphs.morphBoneRules);
}

}  // namespace

void SendPuppet(const UniformDraw& draw) {
  if (!draw.data || !draw.data->puppetLayer) return;
  WPPuppetLayer puppet = draw.data->puppetLayer;
  const std::span<const Matrix4f> bones = puppet.genFrame(draw.scene.runTime);
  if (!bones.empty()) draw.Send(BuiltIn::Bones, std::span(bones.front().data, 16 * bones.size()));
  if (const std::span<const float> alpha = puppet.boneAlpha(); !alpha.empty()) draw.Send(BuiltIn::BonesAlpha, alpha);
  if (!draw.info.Has(BuiltIn::Morphs)) return;
  if (const PuppetMorphUniforms* morphs = puppet.morphUniforms(draw.data->morphSelector)) SendMorphs(draw, *morphs);
}

void SendBlendMap(const UniformDraw& draw) {
  const std::span<const float> weights = draw.frame.puppets.ChannelWeights(&draw.node);
  if (!weights.empty()) draw.Send(BuiltIn::BlendMap, weights);
}

}  // namespace zadaradud
