#include "Runtime/Events/AudioResponse.h"

#include <utility>

#include "Audio/AudioResponseService.h"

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

void AudioResponse::BeginAudioFrame() {
  frameBegun_ = true;
  snapshotKept_ = false;
}

const audio::AudioSpectrumSnapshot& AudioResponse::CurrentAudioSpectrumSnapshot() {
  if (!snapshotKept_)
    snapshot_ = AudioResponseActive() ? audio::CurrentAudioSpectrumSnapshot() : audio::AudioSpectrumSnapshot{};
  snapshotKept_ = frameBegun_;
  return snapshot_;
}

}  // namespace zadaradud
