// The built-in uniforms by what they depend on. A draw whose shader declares none of a group skips all of its work.
#pragma once

#include "Scene/WPUniformInfo.h"

namespace zadaradud::uniforms {

inline constexpr WPUniformInfo kPuppet{BuiltIn::Bones, BuiltIn::BonesAlpha, BuiltIn::Morphs};
inline constexpr WPUniformInfo kPose = kPuppet | WPUniformInfo{BuiltIn::BlendMap};
inline constexpr WPUniformInfo kRunTime{BuiltIn::Time, BuiltIn::Frametime};
inline constexpr WPUniformInfo kTimeOfDay{BuiltIn::DayTime, BuiltIn::Daytime};
inline constexpr WPUniformInfo kClocks = kRunTime | kTimeOfDay;
inline constexpr WPUniformInfo kPointer{BuiltIn::PointerPosition, BuiltIn::PointerPositionLast, BuiltIn::PointerState};
inline constexpr WPUniformInfo kScreen{BuiltIn::TextureReductionScale, BuiltIn::Screen, BuiltIn::TexelSize,
                                       BuiltIn::TexelSizeHalf, BuiltIn::DrawnTexelSize};
inline constexpr WPUniformInfo kSound{BuiltIn::AudioSpectrum16Left, BuiltIn::AudioSpectrum16Right,
                                      BuiltIn::AudioSpectrum32Left, BuiltIn::AudioSpectrum32Right,
                                      BuiltIn::AudioSpectrum64Left, BuiltIn::AudioSpectrum64Right};

// Matrices: where the drawn node stands, where the layer of an effect's pass stands, and how both are seen.
inline constexpr WPUniformInfo kView{BuiltIn::ViewProjectionMatrix, BuiltIn::AltViewProjectionMatrix,
                                     BuiltIn::ViewportViewProjectionMatrices};
inline constexpr WPUniformInfo kProjectedModel{BuiltIn::ModelViewProjectionMatrix,
                                               BuiltIn::ModelViewProjectionMatrixInverse};
inline constexpr WPUniformInfo kPlace =
    kProjectedModel | WPUniformInfo{BuiltIn::ModelMatrix, BuiltIn::ModelMatrixInverse};
inline constexpr WPUniformInfo kModelForLighting{BuiltIn::AltModelMatrix, BuiltIn::NormalModelMatrix,
                                                 BuiltIn::AltNormalModelMatrix};
inline constexpr WPUniformInfo kProjectedLayer{
    BuiltIn::EffectModelViewProjectionMatrix, BuiltIn::EffectModelViewProjectionMatrixInverse,
    BuiltIn::EffectTextureProjectionMatrix, BuiltIn::EffectTextureProjectionMatrixInverse};
inline constexpr WPUniformInfo kLayer =
    kProjectedLayer | WPUniformInfo{BuiltIn::LayerModelMatrix, BuiltIn::EffectModelMatrix};

inline constexpr WPUniformInfo kVolumetricLight{BuiltIn::AltViewProjectionMatrix,
                                                BuiltIn::AltModelMatrix,
                                                BuiltIn::EffectModelMatrix,
                                                BuiltIn::RenderVar0,
                                                BuiltIn::RenderVar1,
                                                BuiltIn::RenderVar2,
                                                BuiltIn::RenderVar3,
                                                BuiltIn::RenderVar4};

inline constexpr WPUniformInfo kTextures = [] {
  WPUniformInfo all;
  for (std::size_t slot = 0; slot < kTextureSlots; ++slot)
    for (const TextureFact fact : {TextureFact::Resolution, TextureFact::MipMapInfo, TextureFact::Texel})
      all.Add(OfTexture(slot, fact));
  return all;
}();

inline constexpr WPUniformInfo kOrientation{BuiltIn::OrientationUp, BuiltIn::OrientationRight,
                                            BuiltIn::OrientationForward};
inline constexpr WPUniformInfo kEye{BuiltIn::EyePosition, BuiltIn::ViewForward, BuiltIn::ViewUp, BuiltIn::ViewRight};

inline constexpr WPUniformInfo kFourLights{BuiltIn::LightsPosition, BuiltIn::LightsColorPremultiplied,
                                           BuiltIn::LightsColorRadius};
inline constexpr WPUniformInfo kLights = kFourLights | WPUniformInfo{BuiltIn::LightArrays, BuiltIn::ShadowFeatures};

}  // namespace zadaradud::uniforms
