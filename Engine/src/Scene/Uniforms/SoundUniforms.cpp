#include "Scene/Uniforms/SoundUniforms.h"

#include <span>

#include "Audio/AudioSpectrumSnapshot.h"
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/Uniforms/UniformDraw.h"

namespace zadaradud {
namespace {

constexpr audio::AudioSpectrumSnapshot kSilence;

}  // namespace

void SendSound(const UniformDraw& draw) {
  const Scene& scene = draw.scene;
  const audio::AudioSpectrumSnapshot& sound =
      scene.runtime ? scene.runtime->audio->CurrentAudioSpectrumSnapshot() : kSilence;
  const auto send = [&](BuiltIn uniform, std::span<const float> bands) {
    if (!draw.info.Has(uniform)) return;
    std::array<float, 4 * 64> spread{};
    for (std::size_t i = 0; i < bands.size(); ++i) spread[4 * i] = bands[i];
    draw.Set(UniformName(uniform), std::span(spread).first(4 * bands.size()));
  };
  send(BuiltIn::AudioSpectrum16Left, sound.bands16.left);
  send(BuiltIn::AudioSpectrum16Right, sound.bands16.right);
  send(BuiltIn::AudioSpectrum32Left, sound.bands32.left);
  send(BuiltIn::AudioSpectrum32Right, sound.bands32.right);
  send(BuiltIn::AudioSpectrum64Left, sound.bands64.left);
  send(BuiltIn::AudioSpectrum64Right, sound.bands64.right);
}

}  // namespace zadaradud
