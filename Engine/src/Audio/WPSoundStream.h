// The sound of one sound object. The manager that it is mounted on owns it; scenes hold it weakly.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <random>
#include <span>
#include <string>
#include <string_view>

namespace zadaradud {

namespace sound {
class Playlist;
class SoundFeed;
}  // namespace sound

// What comes after a piece: nothing, a random wait and a random piece, or the next one at once.
enum class PlaybackMode { Single = 0, Random = 1, Continuous = 2 };
PlaybackMode ParseSoundPlaybackMode(std::string_view word);

float ClampVolume(float volume);  // to 0 to 1; what is not finite gives 1

// Controlled by the thread that owns the scene. No call waits for the device or the decoder.
class WPSoundStream {
 public:
  explicit WPSoundStream(std::unique_ptr<sound::Playlist> playlist);  // paused at its start
  ~WPSoundStream();

  void Play();  // from the start when it had finished
  void Pause();
  void Stop();             // pauses and rewinds
  bool IsPlaying() const;  // also while it waits between two pieces

  void SetVolume(float volume) { volume_ = ClampVolume(volume); }
  float Volume() const { return volume_; }
  void SetMuted(bool muted) { muted_ = muted; }  // it goes on in silence
  bool Muted() const { return muted_; }
  void SetShown(bool shown) { shown_ = shown; }  // while its layer is hidden, it stands where it is
  void SetMinTime(float seconds) { minTime_ = seconds; }
  float MinTime() const { return minTime_; }
  void SetMaxTime(float seconds) { maxTime_ = seconds; }
  float MaxTime() const { return maxTime_; }
  void SetPlaybackMode(PlaybackMode mode);

  // Kept for scripts; nothing that is heard depends on them.
  float attenuation = 0, minDistance = 0;
  bool startSilent = false, muteInEditor = false, spatialization = false;
  std::string playbackModeWord;

  // For the manager. The last two are called on the device's thread.
  void StartDecoding();
  void MixInto(std::span<float> output, float gain);
  bool Ready();  // the next third of a second is decoded, or there is nothing more to decode for now

 private:
  // One word, so that the device cannot end a sound that was started anew meanwhile.
  struct alignas(8) Control {
    enum State : std::uint32_t { Paused, Playing, Finished } state = Paused;
    std::uint32_t take = 0;
  };

  void Rewind(Control::State state);
  std::uint64_t RandomWait();

  const std::unique_ptr<sound::SoundFeed> feed_;
  std::atomic<Control> control_;
  std::atomic<float> volume_ = 1, minTime_ = 0, maxTime_ = 0;
  std::atomic<bool> muted_ = false, shown_ = true;
  std::atomic<PlaybackMode> mode_ = PlaybackMode::Continuous;

  // The device's.
  std::uint32_t mixedTake_ = 0;
  std::uint64_t wait_ = 0;  // samples of silence before the next piece
  std::minstd_rand random_;
};

}  // namespace zadaradud
