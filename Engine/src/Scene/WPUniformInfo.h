// The uniforms that the engine fills by itself, and which of them a pass declares.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string_view>

#include "Scene/TextureUniforms.h"

namespace zadaradud {

// Uniforms that are only ever sent together share an entry.
enum class BuiltIn : std::uint8_t {
  RenderVar0,
  RenderVar1,
  RenderVar2,
  RenderVar3,
  RenderVar4,
  ModelMatrixInverse,
  ModelMatrix,
  AltModelMatrix,
  AltNormalModelMatrix,
  AltViewProjectionMatrix,
  ModelViewProjectionMatrix,
  ModelViewProjectionMatrixInverse,
  EffectTextureProjectionMatrix,
  EffectTextureProjectionMatrixInverse,
  ViewProjectionMatrix,
  LayerModelMatrix,
  EffectModelViewProjectionMatrix,
  EffectModelMatrix,
  EffectModelViewProjectionMatrixInverse,
  Bones,
  BonesAlpha,
  Morphs,
  BlendMap,
  Time,
  DayTime,
  Daytime,
  PointerPosition,
  PointerPositionLast,
  PointerState,
  Frametime,
  TextureReductionScale,
  ParallaxPosition,
  TexelSize,
  TexelSizeHalf,
  DrawnTexelSize,
  Screen,
  LightsPosition,
  LightsColorPremultiplied,
  LightsColorRadius,
  LightArrays,
  ShadowFeatures,
  ViewportViewProjectionMatrices,
  NormalModelMatrix,
  OrientationUp,
  OrientationRight,
  OrientationForward,
  EyePosition,
  ViewForward,
  ViewUp,
  ViewRight,
  AudioSpectrum16Left,
  AudioSpectrum16Right,
  AudioSpectrum32Left,
  AudioSpectrum32Right,
  AudioSpectrum64Left,
  AudioSpectrum64Right,
  Texture0Resolution,  // from here on three a texture slot: its resolution, its levels and its texel
};

enum class TextureFact : std::uint8_t { Resolution = 0, MipMapInfo = 1, Texel = 2 };
constexpr BuiltIn OfTexture(std::size_t slot, TextureFact fact) {
  return static_cast<BuiltIn>(static_cast<std::size_t>(BuiltIn::Texture0Resolution) + 3 * slot +
                              static_cast<std::size_t>(fact));
}

// A set of them.
class WPUniformInfo {
 public:
  constexpr WPUniformInfo() = default;
  constexpr WPUniformInfo(std::initializer_list<BuiltIn> uniforms) {
    for (const BuiltIn uniform : uniforms) Add(uniform);
  }

  constexpr void Add(BuiltIn uniform) { words_[Index(uniform) / 64] |= Bit(uniform); }
  constexpr bool Has(BuiltIn uniform) const { return (words_[Index(uniform) / 64] & Bit(uniform)) != 0; }
  constexpr bool HasAny(const WPUniformInfo& other) const {
    return ((words_[0] & other.words_[0]) | (words_[1] & other.words_[1])) != 0;
  }
  friend constexpr WPUniformInfo operator|(WPUniformInfo a, const WPUniformInfo& b) {
    for (std::size_t i = 0; i < a.words_.size(); ++i) a.words_[i] |= b.words_[i];
    return a;
  }

 private:
  static constexpr std::size_t Index(BuiltIn uniform) { return static_cast<std::size_t>(uniform); }
  static constexpr std::uint64_t Bit(BuiltIn uniform) { return std::uint64_t{1} << Index(uniform) % 64; }

  std::array<std::uint64_t, 2> words_{};
};

// Asks for every name once; the function must not be empty.
WPUniformInfo UniformInfoOf(const std::function<bool(std::string_view name)>& declares);

// What shaders call it; the first name of those that share an entry.
using UniformNames = std::array<std::string_view, static_cast<std::size_t>(BuiltIn::Texture0Resolution)>;
extern const UniformNames kUniformNames;
inline std::string_view UniformName(BuiltIn uniform) { return kUniformNames[static_cast<std::size_t>(uniform)]; }

}  // namespace zadaradud
