// The sound that the machine plays, as bands that shaders, particles and scripts follow.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>

namespace zadaradud {

class SceneRuntimeContext;
namespace audio {
struct AudioSpectrumSnapshot;
}

class AudioResponse {
 public:
  explicit AudioResponse(SceneRuntimeContext& context) : context_(context) {}

  void MarkSceneRequiresAudioResponse();
  bool SceneRequiresAudioResponse() const;                           // any thread
  void SetAudioRequirementListener(std::function<void()> listener);  // called once the scene needs the sound
  void SetAudioResponseEnabled(bool on);                             // any thread
  bool AudioResponseEnabled() const;                                 // any thread
  bool AudioResponseActive() const;                                  // needed and enabled

  // The bands. Not built yet, only declared.
  void BeginAudioFrame();
  bool AudioFrameBegun() const;
  const audio::AudioSpectrumSnapshot& CurrentAudioSpectrumSnapshot();  // the same one for the whole frame

 private:
  SceneRuntimeContext& context_;
  std::atomic<bool> required_ = false;  // stays true
  std::atomic<bool> enabled_ = false;
  std::mutex listenerMutex_;
  std::function<void()> listener_;
};

}  // namespace zadaradud
