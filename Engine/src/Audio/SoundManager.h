#pragma once

namespace zadaradud::audio {

// The sounds of one wallpaper. Silent: no sound of a scene is played yet, so there is nothing to pause or unmount.
class SoundManager {
 public:
  enum class OutputBackend { System = 0, Null = 1 };

  explicit SoundManager(OutputBackend = OutputBackend::System) {}

  void Play() {}
  void Pause() {}
  void SetMuted(bool) {}
  void SetVolume(float) {}
  void UnMountAll() {}
};

}  // namespace zadaradud::audio
