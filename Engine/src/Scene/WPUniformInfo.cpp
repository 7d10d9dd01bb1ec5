#include "Scene/WPUniformInfo.h"

#include <algorithm>

namespace zadaradud {
namespace {

struct NamedUniform {
  std::string_view name;
  BuiltIn uniform;
};

constexpr NamedUniform kUniforms[] = {
    {"g_RenderVar0", BuiltIn::RenderVar0},
    {"g_RenderVar1", BuiltIn::RenderVar1},
    {"g_RenderVar2", BuiltIn::RenderVar2},
    {"g_RenderVar3", BuiltIn::RenderVar3},
    {"g_RenderVar4", BuiltIn::RenderVar4},
    {"g_ModelMatrixInverse", BuiltIn::ModelMatrixInverse},
    {"g_ModelMatrix", BuiltIn::ModelMatrix},
    {"g_AltModelMatrix", BuiltIn::AltModelMatrix},
    {"g_AltNormalModelMatrix", BuiltIn::AltNormalModelMatrix},
    {"g_AltViewProjectionMatrix", BuiltIn::AltViewProjectionMatrix},
    {"g_ModelViewProjectionMatrix", BuiltIn::ModelViewProjectionMatrix},
    {"g_ModelViewProjectionMatrixInverse", BuiltIn::ModelViewProjectionMatrixInverse},
    {"g_EffectTextureProjectionMatrix", BuiltIn::EffectTextureProjectionMatrix},
    {"g_EffectTextureProjectionMatrixInverse", BuiltIn::EffectTextureProjectionMatrixInverse},
    {"g_ViewProjectionMatrix", BuiltIn::ViewProjectionMatrix},
    {"g_LayerModelMatrix", BuiltIn::LayerModelMatrix},
    {"g_EffectModelViewProjectionMatrix", BuiltIn::EffectModelViewProjectionMatrix},
    {"g_EffectModelMatrix", BuiltIn::EffectModelMatrix},
    {"g_EffectModelViewProjectionMatrixInverse", BuiltIn::EffectModelViewProjectionMatrixInverse},
    {"g_Bones", BuiltIn::Bones},
    {"g_BonesAlpha", BuiltIn::BonesAlpha},
    {"g_MorphOffsets", BuiltIn::Morphs},
    {"g_MorphWeights", BuiltIn::Morphs},
    {"g_MorphBoneTransform", BuiltIn::Morphs},
    {"g_MorphBoneRules", BuiltIn::Morphs},
    {"g_BlendMap", BuiltIn::BlendMap},
    {"g_Time", BuiltIn::Time},
    {"g_DayTime", BuiltIn::DayTime},
    {"g_Daytime", BuiltIn::Daytime},
    {"g_PointerPosition", BuiltIn::PointerPosition},
    {"g_PointerPositionLast", BuiltIn::PointerPositionLast},
    {"g_PointerState", BuiltIn::PointerState},
    {"g_Frametime", BuiltIn::Frametime},
    {"g_TextureReductionScale", BuiltIn::TextureReductionScale},
    {"g_ParallaxPosition", BuiltIn::ParallaxPosition},
    {"g_TexelSize", BuiltIn::TexelSize},
    {"g_TexelSizeHalf", BuiltIn::TexelSizeHalf},
    {"g_DrawnTexelSize", BuiltIn::DrawnTexelSize},
    {"g_Screen", BuiltIn::Screen},
    {"g_LightsPosition", BuiltIn::LightsPosition},
    {"g_LightsColorPremultiplied", BuiltIn::LightsColorPremultiplied},
    {"g_LightsColorRadius", BuiltIn::LightsColorRadius},
    {"g_LPoint_Color", BuiltIn::LightArrays},
    {"g_LPoint_Origin", BuiltIn::LightArrays},
    {"g_LSpot_Color", BuiltIn::LightArrays},
    {"g_LSpot_Origin", BuiltIn::LightArrays},
    {"g_LSpot_Direction", BuiltIn::LightArrays},
    {"g_LSpot_Exponent", BuiltIn::LightArrays},
    {"g_LTube_Color", BuiltIn::LightArrays},
    {"g_LTube_OriginA", BuiltIn::LightArrays},
    {"g_LTube_OriginB", BuiltIn::LightArrays},
    {"g_LDirectional_Color", BuiltIn::LightArrays},
    {"g_LDirectional_Direction", BuiltIn::LightArrays},
    {"g_LFeature_ShadowProjection", BuiltIn::ShadowFeatures},
    {"g_LFeature_ShadowProjectionTransform", BuiltIn::ShadowFeatures},
    {"g_LFeature_ShadowPointProjection", BuiltIn::ShadowFeatures},
    {"g_LFeature_ShadowPointProjectionTransform", BuiltIn::ShadowFeatures},
    {"g_ViewportViewProjectionMatrices", BuiltIn::ViewportViewProjectionMatrices},
    {"g_NormalModelMatrix", BuiltIn::NormalModelMatrix},
    {"g_OrientationUp", BuiltIn::OrientationUp},
    {"g_OrientationRight", BuiltIn::OrientationRight},
    {"g_OrientationForward", BuiltIn::OrientationForward},
    {"g_EyePosition", BuiltIn::EyePosition},
    {"g_ViewForward", BuiltIn::ViewForward},
    {"g_ViewUp", BuiltIn::ViewUp},
    {"g_ViewRight", BuiltIn::ViewRight},
    {"g_AudioSpectrum16Left", BuiltIn::AudioSpectrum16Left},
    {"g_AudioSpectrum16Right", BuiltIn::AudioSpectrum16Right},
    {"g_AudioSpectrum32Left", BuiltIn::AudioSpectrum32Left},
    {"g_AudioSpectrum32Right", BuiltIn::AudioSpectrum32Right},
    {"g_AudioSpectrum64Left", BuiltIn::AudioSpectrum64Left},
    {"g_AudioSpectrum64Right", BuiltIn::AudioSpectrum64Right},
};

}  // namespace

constinit const UniformNames kUniformNames = [] {
  UniformNames names;
  for (const NamedUniform& named : kUniforms) {
    std::string_view& name = names[static_cast<std::size_t>(named.uniform)];
    if (name.empty()) name = named.name;
  }
  return names;
}();

WPUniformInfo UniformInfoOf(const std::function<bool(std::string_view name)>& declares) {
  WPUniformInfo info;
  for (const auto& [name, uniform] : kUniforms)
    if (declares(name)) info.Add(uniform);
  for (std::size_t slot = 0; slot < kTextureSlots; ++slot) {
    const TextureUniformNames& names = TextureUniforms(slot);
    if (declares(names.resolution)) info.Add(OfTexture(slot, TextureFact::Resolution));
    if (declares(names.mipMapInfo)) info.Add(OfTexture(slot, TextureFact::MipMapInfo));
    if (declares(names.texel)) info.Add(OfTexture(slot, TextureFact::Texel));
  }
  return info;
}

}  // namespace zadaradud
