#include "Video/WebM/WebMAudioReader.h"

#include <algorithm>
#include <utility>

#include "Media/Matroska/MatroskaReader.h"

namespace zadaradud::video {
namespace {

// value * times / per, rounded down, without the product that could overflow.
std::uint64_t Scaled(std::uint64_t value, std::uint64_t times, std::uint64_t per) {
  return value / per * times + value % per * times / per;
}

}  // namespace

ZVWebMAudioReader::ZVWebMAudioReader(std::unique_ptr<sound::PcmDecoder> decoder, std::int64_t startTime)
    : decoder_(std::move(decoder)), format_(decoder_->format()), startTime_(startTime) {}

void ZVWebMAudioReader::rewind(std::int64_t timeOffset, std::int64_t limit) {
  timeOffset_ = timeOffset;
  frames_ = 0;
  limitFrames_ = limit > 0 ? Scaled(limit, format_.sampleRate, media::kNanosecondsPerSecond) : UINT64_MAX;
  error_.reset();
  ended_ = !decoder_->rewind();
  if (!ended_) return;
  const std::string failure = decoder_->failure();
  error_ = {ZVWebMErrorCode::kOther, failure.empty() ? "the audio could not be restarted" : failure};
}

std::optional<AudioSampleBuffer> ZVWebMAudioReader::copyNextSampleBuffer() {
  if (ended_) return std::nullopt;
  const std::size_t wanted = std::min<std::uint64_t>(limitFrames_ - frames_, format_.sampleRate / 10);
  AudioSampleBuffer buffer{std::vector<float>(wanted * format_.channels)};
  const std::size_t frames = wanted > 0 ? decoder_->read(buffer.samples.data(), wanted) : 0;
  if (frames == 0) {
    ended_ = true;
    if (decoder_->failed()) error_ = {ZVWebMErrorCode::kOther, decoder_->failure()};
    return std::nullopt;
  }
  buffer.samples.resize(frames * format_.channels);
  buffer.presentationTime = media::SaturatedSum(media::SaturatedSum(timeOffset_, startTime_),
                                                Scaled(frames_, media::kNanosecondsPerSecond, format_.sampleRate));
  frames_ += frames;
  return buffer;
}

}  // namespace zadaradud::video
