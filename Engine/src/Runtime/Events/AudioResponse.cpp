#include "Runtime/Events/AudioResponse.h"

#include "Audio/AudioSpectrumSnapshot.h"

#include <utility>

namespace zadaradud {

void AudioResponse::MarkSceneRequiresAudioResponse() {
  if (required_.exchange(true)) return;
  std::function<void()> listener;
  {
    const std::lock_guard lock(listenerMutex_);
    listener = listener_;
  }
  if (listener) listener();
}

void AudioResponse::SetAudioRequirementListener(std::function<void()> listener) {
  const std::lock_guard lock(listenerMutex_);
  listener_ = std::move(listener);
}

bool AudioResponse::SceneRequiresAudioResponse() const { return required_; }
void AudioResponse::SetAudioResponseEnabled(bool on) { enabled_ = on; }
bool AudioResponse::AudioResponseEnabled() const { return enabled_; }
bool AudioResponse::AudioResponseActive() const { return enabled_ && required_; }

// Not built yet: for the natives of scripts.
const audio::AudioSpectrumSnapshot& AudioResponse::CurrentAudioSpectrumSnapshot() {
  static const audio::AudioSpectrumSnapshot kSilence;
  return kSilence;
}

}  // namespace zadaradud
