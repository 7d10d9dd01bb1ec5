// The sound that the machine plays, as bands that shaders, particles and scripts follow.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>

#include "Audio/AudioSpectrumSnapshot.h"

namespace zadaradud {

class SceneRuntimeContext;
class AudioResponse {
 public:
  explicit AudioResponse(SceneRuntimeContext& context) : context_(context) {}

  void MarkSceneRequiresAudioResponse();
  bool SceneRequiresAudioResponse() const;                           // any thread
  void SetAudioRequirementListener(std::function<void()> listener);  // called once the scene needs the sound
  void SetAudioResponseEnabled(bool on);                             // any thread
  bool AudioResponseEnabled() const;                                 // any thread
  bool AudioResponseActive() const;                                  // needed and enabled

  // The bands; all 0 while the response is not active.
  void BeginAudioFrame();
  const audio::AudioSpectrumSnapshot& CurrentAudioSpectrumSnapshot();  // the same one for the whole frame

 private:
  SceneRuntimeContext& context_;
  std::atomic<bool> required_ = false;  // stays true
  std::atomic<bool> enabled_ = false;
  std::mutex listenerMutex_;
  std::function<void()> listener_;
  audio::AudioSpectrumSnapshot snapshot_;
  bool frameBegun_ = false, snapshotKept_ = false;
};

}  // namespace zadaradud
