#include "Audio/Decoding/PacketDecoder.h"

#include <algorithm>
#include <utility>

extern "C" {
#include <libavcodec/avcodec.h>
}

namespace zadaradud::sound {
namespace {

constexpr int kMostDamagedPackets = 64;

std::optional<PcmFormat> Playable(int channels, int rate) {
  if (channels < 1 || channels > 8 || rate < 1000 || rate > 384000) return std::nullopt;
  return PcmFormat{static_cast<std::uint32_t>(channels), static_cast<std::uint32_t>(rate)};
}

}  // namespace

PacketDecoder::PacketDecoder() : packet(av_packet_alloc()), frame_(av_frame_alloc()) {}

PacketDecoder::~PacketDecoder() {
  AVPacket* last = packet;
  av_packet_free(&last);
  av_frame_free(&frame_);
  avcodec_free_context(&codec);
}

bool PacketDecoder::rewind() {
  avcodec_free_context(&codec);
  if (toFormat_) toFormat_->reset();
  decoded.clear();
  failure_.clear();
  position_ = 0;
  damaged_ = 0;
  ended_ = false;
  if (!start()) return false;
  if (avcodec_open2(codec, nullptr, nullptr) < 0) return fail("the audio codec cannot be started");
  if (refill()) return true;
  if (!toFormat_) format_ = Playable(codec->ch_layout.nb_channels, codec->sample_rate).value_or(PcmFormat{});
  return !failed() && (format_.channels != 0 || fail("the audio has no format that can be played"));
}

std::size_t PacketDecoder::read(float* out, std::size_t frames) {
  const std::size_t wanted = frames * format_.channels;
  std::size_t given = 0;
  while (given < wanted && (position_ < decoded.size() || refill())) {
    const std::size_t count = std::min(wanted - given, decoded.size() - position_);
    std::copy_n(decoded.data() + position_, count, out + given);
    position_ += count;
    given += count;
  }
  return given == 0 ? 0 : given / format_.channels;
}

bool PacketDecoder::refill() {
  decoded.clear();
  position_ = 0;
  while (decoded.empty() && !ended_) {
    if (damaged_ < kMostDamagedPackets && decodeNext()) continue;
    decode(nullptr);
    ended_ = true;
    if (damaged_ != 0 && !failed()) fail("the audio is damaged");
  }
  return !decoded.empty();
}

void PacketDecoder::decode(const AVPacket* next) {
  if (next && next->size == 0) return;  // the codec would take it for the end
  int status = avcodec_send_packet(codec, next);
  while (status >= 0 && (status = avcodec_receive_frame(codec, frame_)) >= 0)
    if (!take(*frame_)) ++damaged_;
  if (status != AVERROR(EAGAIN) && status != AVERROR_EOF) ++damaged_;
}

bool PacketDecoder::take(const AVFrame& frame) {
  const std::optional<PcmFormat> format = Playable(frame.ch_layout.nb_channels, frame.sample_rate);
  if (!format) return false;
  if (!toFormat_) toFormat_.emplace(format_ = *format);
  return toFormat_->convert(*format, frame.format, frame.extended_data, static_cast<std::size_t>(frame.nb_samples),
                            decoded);
}

bool PacketDecoder::fail(std::string reason) {
  failure_ = std::move(reason);
  ended_ = true;
  return false;
}

}  // namespace zadaradud::sound
