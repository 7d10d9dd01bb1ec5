#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

namespace speaker {
class Output;
}

namespace zadaradud {
class WPSoundStream;
}

namespace zadaradud::audio {

// The sounds of one wallpaper, mixed for the output. The device runs exactly while the manager plays, is not muted and
// has something mounted; meanwhile all sounds stand where they are. Any thread.
class SoundManager {
 public:
  enum class OutputBackend { System = 0, Null = 1 };

  explicit SoundManager(OutputBackend backend = OutputBackend::System);
  ~SoundManager();

  void Play();
  void Pause();
  void SetMuted(bool muted);
  void SetVolume(float volume);

  void Mount(std::shared_ptr<WPSoundStream> stream);
  void UnMountAll();

  // For whoever pulls faster than a clock would, on the thread that pulls: every sound has enough decoded.
  bool Ready() const;

 private:
  // A chain that only grows while the device runs, so that its thread walks it without a lock.
  struct Mounted {
    std::shared_ptr<WPSoundStream> stream;
    const Mounted* earlier;
  };

  void UpdateOutput();
  void Mix(std::span<float> samples) const;

  const std::unique_ptr<speaker::Output> output_;  // null for the null output
  std::mutex mutex_;
  bool playing_ = false, muted_ = false, runs_ = false;
  std::vector<std::unique_ptr<Mounted>> mounted_;
  std::atomic<const Mounted*> latest_ = nullptr;
  std::atomic<float> volume_ = 1;
};

}  // namespace zadaradud::audio
