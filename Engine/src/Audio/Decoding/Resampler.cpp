#include "Audio/Decoding/Resampler.h"

extern "C" {
#include <libswresample/swresample.h>
}

namespace zadaradud::sound {

bool Resampler::convert(PcmFormat input, const float* interleaved, std::size_t frames, std::vector<float>& out) {
  const auto* const plane = reinterpret_cast<const std::uint8_t*>(interleaved);
  return convert(input, AV_SAMPLE_FMT_FLT, &plane, frames, out);
}

bool Resampler::convert(PcmFormat input, int libavSampleFormat, const std::uint8_t* const* planes, std::size_t frames,
                        std::vector<float>& out) {
  if (input != input_ || libavSampleFormat != sampleFormat_) flush(out);
  return (context_ || open(input, libavSampleFormat)) && run(planes, frames, out);
}

void Resampler::flush(std::vector<float>& out) {
  if (context_) run(nullptr, 0, out);
  reset();
}

std::size_t Resampler::heldBack() const {
  return context_ ? static_cast<std::size_t>(swr_get_delay(context_, output_.sampleRate)) : 0;
}

void Resampler::reset() {
  if (context_) swr_free(&context_);
}

bool Resampler::open(PcmFormat input, int sampleFormat) {
  input_ = input;
  sampleFormat_ = sampleFormat;
  AVChannelLayout from{}, to{};
  av_channel_layout_default(&from, static_cast<int>(input.channels));
  av_channel_layout_default(&to, static_cast<int>(output_.channels));
  const double bothSides[] = {1, 1};  // the library would lower mono by 3 dB
  const bool spreads = input.channels == 1 && output_.channels == 2;
  if (swr_alloc_set_opts2(&context_, &to, AV_SAMPLE_FMT_FLT, static_cast<int>(output_.sampleRate), &from,
                          static_cast<AVSampleFormat>(sampleFormat), static_cast<int>(input.sampleRate), 0,
                          nullptr) < 0 ||
      (spreads && swr_set_matrix(context_, bothSides, 1) < 0) || swr_init(context_) < 0)
    reset();
  return context_ != nullptr;
}

bool Resampler::run(const std::uint8_t* const* planes, std::size_t frames, std::vector<float>& out) {
  const int room = swr_get_out_samples(context_, static_cast<int>(frames));
  if (room <= 0) return room == 0;
  const std::size_t before = out.size();
  out.resize(before + static_cast<std::size_t>(room) * output_.channels);
  auto* target = reinterpret_cast<std::uint8_t*>(out.data() + before);
  const int made =
      swr_convert(context_, &target, room, const_cast<const std::uint8_t**>(planes), static_cast<int>(frames));
  out.resize(before + static_cast<std::size_t>(made > 0 ? made : 0) * output_.channels);
  return made >= 0;
}

}  // namespace zadaradud::sound
