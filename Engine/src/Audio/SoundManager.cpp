#include "Audio/SoundManager.h"

#include <algorithm>
#include <utility>

#include "Audio/WPSoundStream.h"
#include "Platform/Audio/Output.h"

namespace zadaradud::audio {

SoundManager::SoundManager(OutputBackend backend)
    : output_(backend == OutputBackend::System ? speaker::makeSystemOutput() : nullptr) {}

SoundManager::~SoundManager() { UnMountAll(); }

void SoundManager::Play() {
  const std::lock_guard lock(mutex_);
  playing_ = true;
  UpdateOutput();
}

void SoundManager::Pause() {
  const std::lock_guard lock(mutex_);
  playing_ = false;
  UpdateOutput();
}

void SoundManager::SetMuted(bool muted) {
  const std::lock_guard lock(mutex_);
  muted_ = muted;
  UpdateOutput();
}

void SoundManager::SetVolume(float volume) { volume_ = ClampVolume(volume); }

void SoundManager::Mount(std::shared_ptr<WPSoundStream> stream) {
  if (!stream) return;
  const std::lock_guard lock(mutex_);
  if (output_) stream->StartDecoding();
  latest_ = mounted_.emplace_back(std::make_unique<Mounted>(std::move(stream), latest_.load())).get();
  UpdateOutput();
}

void SoundManager::UnMountAll() {
  const std::lock_guard lock(mutex_);
  latest_ = nullptr;
  UpdateOutput();
  mounted_.clear();
}

bool SoundManager::Ready() const {
  bool ready = true;
  for (const Mounted* each = latest_; each; each = each->earlier) ready &= each->stream->Ready();
  return ready;
}

void SoundManager::UpdateOutput() {
  const bool wanted = output_ && playing_ && !muted_ && latest_;
  if (std::exchange(runs_, wanted) == wanted) return;
  if (wanted)
    output_->start([this](std::span<float> samples) { Mix(samples); });
  else
    output_->stop();
}

void SoundManager::Mix(std::span<float> samples) const {
  const float volume = volume_;
  for (const Mounted* each = latest_; each; each = each->earlier) each->stream->MixInto(samples, volume);
  for (float& sample : samples) sample = std::clamp(sample, -1.0f, 1.0f);
}

}  // namespace zadaradud::audio
