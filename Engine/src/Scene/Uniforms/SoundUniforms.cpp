#include "Scene/Uniforms/SoundUniforms.h"

#include <span>

#include "Audio/AudioSpectrumSnapshot.h"
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/RenderGraph/StaticHash.h"
#include "Scene/Scene.h"
#include "Scene/Uniforms/UniformDraw.h"

namespace zadaradud {
namespace {

constexpr audio::AudioSpectrumSnapshot kSilence;

template <class Use>
void ForEachDeclared(const Scene& scene, const WPUniformInfo& info, Use use) {
  const audio::AudioSpectrumSnapshot& sound =
      scene.runtime ? scene.runtime->audio->CurrentAudioSpectrumSnapshot() : kSilence;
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

void SendSound(const UniformDraw& draw) {
  ForEachDeclared(draw.scene, draw.info, [&draw](BuiltIn uniform, std::span<const float> bands) {
    std::array<float, 4 * 64> spread{};
    for (std::size_t i = 0; i < bands.size(); ++i) spread[4 * i] = bands[i];
    draw.Set(UniformName(uniform), std::span(spread).first(4 * bands.size()));
  });
}

std::uint64_t SoundStateHash(const Scene& scene, const WPUniformInfo& info) {
  std::uint64_t hash = 0;
  ForEachDeclared(scene, info, [&hash](BuiltIn, std::span<const float> bands) {
    hash = render::StaticHashBytes(hash, bands.data(), bands.size_bytes());
  });
  return hash;
}

}  // namespace zadaradud
