#include "Scene/Parse/Uniforms/SoundUniforms.h"

#include <span>

#include "Audio/AudioSpectrumSnapshot.h"
#include "Scene/RenderGraph/StaticHash.h"

namespace zadaradud {
namespace {

template <class Use>
void ForEachDeclared(const WPUniformInfo& info, const audio::AudioSpectrumSnapshot& sound, Use use) {
  const auto offer = [&](BuiltIn uniform, std::span<const float> bands) {
    if (info.Has(uniform)) use(uniform, bands);
  };
  offer(BuiltIn::AudioSpectrum16Left, sound.bands16.left);
  offer(BuiltIn::AudioSpectrum16Right, sound.bands16.right);
  offer(BuiltIn::AudioSpectrum32Left, sound.bands32.left);
  offer(BuiltIn::AudioSpectrum32Right, sound.bands32.right);
  offer(BuiltIn::AudioSpectrum64Left, sound.bands64.left);
  offer(BuiltIn::AudioSpectrum64Right, sound.bands64.right);
}

}  // namespace

void SendSound(const UniformDraw& draw, const audio::AudioSpectrumSnapshot& sound) {
  ForEachDeclared(draw.info, sound, [&draw](BuiltIn uniform, std::span<const float> bands) {
    static thread_local ShaderValue vectors;  // keeps its memory from frame to frame
    std::array<float, 4 * 64> spread{};
    for (std::size_t i = 0; i < bands.size(); ++i) spread[4 * i] = bands[i];
    vectors.Assign(std::span(spread).first(4 * bands.size()));
    draw.set(UniformName(uniform), vectors);
  });
}

std::uint64_t SoundStateHash(const WPUniformInfo& info, const audio::AudioSpectrumSnapshot& sound) {
  std::uint64_t hash = 0;
  ForEachDeclared(info, sound, [&hash](BuiltIn, std::span<const float> bands) {
    hash = render::StaticHashBytes(hash, bands.data(), bands.size_bytes());
  });
  return hash;
}

}  // namespace zadaradud
