#include "Audio/WPSoundStream.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Audio/SoundFeed.h"
#include "Platform/Audio/Output.h"
#include "Utils/Random.h"

namespace zadaradud {

PlaybackMode ParseSoundPlaybackMode(std::string_view word) {
  return word == "single" ? PlaybackMode::Single : word == "random" ? PlaybackMode::Random : PlaybackMode::Continuous;
}

float ClampVolume(float volume) { return std::isfinite(volume) ? std::clamp(volume, 0.0f, 1.0f) : 1; }

WPSoundStream::WPSoundStream(std::unique_ptr<sound::Playlist> playlist)
    : feed_(std::make_unique<sound::SoundFeed>(std::move(playlist))),
      control_(Control{}),
      random_(Random::Engine()()) {}

WPSoundStream::~WPSoundStream() = default;

void WPSoundStream::Play() {
  const Control now = control_;
  if (now.state == Control::Finished) Rewind(Control::Playing);
  if (now.state == Control::Paused) control_ = Control{Control::Playing, now.take};
}

void WPSoundStream::Pause() {
  Control playing{Control::Playing, control_.load().take};
  control_.compare_exchange_strong(playing, {Control::Paused, playing.take});
}

void WPSoundStream::Stop() { Rewind(Control::Paused); }

void WPSoundStream::Rewind(Control::State state) {
  const std::uint32_t take = control_.load().take + 1;
  control_ = Control{state, take};
  feed_->askForTake(take);
}

bool WPSoundStream::IsPlaying() const { return control_.load().state == Control::Playing; }

void WPSoundStream::SetPlaybackMode(PlaybackMode mode) {
  mode_ = mode;
  feed_->shuffled = mode == PlaybackMode::Random;
}

void WPSoundStream::StartDecoding() { feed_->start(); }

bool WPSoundStream::Ready() { return feed_->joinTake(control_.load().take) && feed_->full(); }

void WPSoundStream::MixInto(std::span<float> output, float gain) {
  Control control = control_;
  if (!feed_->joinTake(control.take) || control.state != Control::Playing || !shown_) return;
  if (std::exchange(mixedTake_, control.take) != control.take) wait_ = 0;
  gain *= muted_ ? 0 : volume_.load();
  for (;;) {
    const std::size_t silence = std::min<std::uint64_t>(wait_, output.size());
    wait_ -= silence;
    output = output.subspan(silence);
    if (wait_ != 0) return;

    const bool pieceEnds = feed_->atEndOfPiece();
    if (feed_->exhausted() || (pieceEnds && mode_ == PlaybackMode::Single)) {
      control_.compare_exchange_strong(control, {Control::Finished, control.take});
      return;
    }
    if (pieceEnds) {
      feed_->goToNextPiece();
      if (mode_ == PlaybackMode::Random) wait_ = RandomWait();
      continue;
    }
    const std::span<const float> samples = feed_->samples();
    const std::size_t count = std::min(samples.size(), output.size());
    if (count == 0) return;
    for (std::size_t i = 0; i < count; ++i) output[i] += samples[i] * gain;
    feed_->consume(count);
    output = output.subspan(count);
  }
}

std::uint64_t WPSoundStream::RandomWait() {
  const auto sane = [](double seconds) { return seconds > 0 ? std::min(seconds, 1e9) : 0; };
  const double seconds = std::lerp(sane(minTime_), sane(maxTime_), std::uniform_real_distribution<double>()(random_));
  return static_cast<std::uint64_t>(seconds * speaker::kRate) * speaker::kChannels;
}

}  // namespace zadaradud
