#include "Audio/Decoding/MatroskaAudio.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Audio/Decoding/PacketDecoder.h"
#include "Media/Matroska/MatroskaReader.h"

extern "C" {
#include <libavcodec/avcodec.h>
}

namespace zadaradud::sound {
namespace {

using media::MatroskaCodec;

const AVCodec* CodecOf(const media::MatroskaTrack& track) {
  switch (track.codec) {
    case MatroskaCodec::kOpus:
      // This one gives each packet's samples with the packet, so that its padding can be cut there.
      if (const AVCodec* reference = avcodec_find_decoder_by_name("libopus")) return reference;
      return avcodec_find_decoder(AV_CODEC_ID_OPUS);
    case MatroskaCodec::kVorbis:
      return avcodec_find_decoder(AV_CODEC_ID_VORBIS);
    case MatroskaCodec::kAac:
      return avcodec_find_decoder(AV_CODEC_ID_AAC);
    case MatroskaCodec::kMp3:
      return avcodec_find_decoder(AV_CODEC_ID_MP3);
    default:
      return nullptr;
  }
}

std::size_t OpusFrames(std::int64_t nanoseconds) {
  return static_cast<std::size_t>(std::llround(std::max(static_cast<double>(nanoseconds), 0.0) * 48000e-9));
}

class MatroskaAudio final : public PacketDecoder {
 public:
  MatroskaAudio(std::shared_ptr<media::MatroskaReader> reader, std::size_t track, const MatroskaAudioLimits& limits)
      : reader_(std::move(reader)), track_(track), limits_(limits) {}

 private:
  bool start() override {
    if (!reader_ || track_ >= reader_->tracks.size() || track_ >= reader_->packets.size())
      return fail("the clip has no such audio track");
    const media::MatroskaTrack& track = reader_->tracks[track_];
    const AVCodec* const decoder = CodecOf(track);
    if (!decoder || !track.supported) return fail("the track is not Opus, Vorbis, AAC or MP3 audio that can be read");
    if (track.codec == MatroskaCodec::kVorbis && trackBytes() > limits_.vorbisBytes)
      return fail("the Vorbis track is too large to decode in memory");
    isOpus_ = track.codec == MatroskaCodec::kOpus;
    delay_ = isOpus_ ? OpusFrames(track.codecDelay) : 0;
    next_ = 0;
    return describe(*decoder, track) || fail("the audio codec cannot be started");
  }

  bool describe(const AVCodec& decoder, const media::MatroskaTrack& track) {
    if (!(codec = avcodec_alloc_context3(&decoder))) return false;
    codec->flags2 |= AV_CODEC_FLAG2_SKIP_MANUAL;  // or the delay is cut twice
    codec->request_sample_fmt = AV_SAMPLE_FMT_FLT;
    codec->sample_rate = track.samplingRate > 0 && track.samplingRate < 1e6 ? static_cast<int>(track.samplingRate) : 0;
    av_channel_layout_default(&codec->ch_layout, static_cast<int>(std::min(track.channels, 64u)));
    if (track.codecPrivate.empty()) return true;
    codec->extradata = static_cast<std::uint8_t*>(av_mallocz(track.codecPrivate.size() + AV_INPUT_BUFFER_PADDING_SIZE));
    if (!codec->extradata) return false;
    std::ranges::copy(track.codecPrivate, codec->extradata);
    codec->extradata_size = static_cast<int>(track.codecPrivate.size());
    return true;
  }

  std::uint64_t trackBytes() const {
    std::uint64_t bytes = 0;
    for (const media::MatroskaPacket& each : reader_->packets[track_]) bytes += each.size;
    return bytes;
  }

  bool decodeNext() override {
    const std::vector<media::MatroskaPacket>& packets = reader_->packets[track_];
    if (next_ == packets.size()) return false;
    media::Error error;
    if (!reader_->readPacket(track_, next_, &bytes_, &error)) return fail("an audio packet cannot be read");
    packet->size = static_cast<int>(bytes_.size());
    bytes_.resize(bytes_.size() + AV_INPUT_BUFFER_PADDING_SIZE);
    packet->data = bytes_.data();
    decode(packet);
    if (isOpus_ && !decoded.empty()) cut(OpusFrames(packets[next_].discardPadding));
    ++next_;
    return true;
  }

  void cut(std::size_t padding) {
    const std::size_t channels = format().channels, frames = decoded.size() / channels;
    const std::size_t end = frames - std::min(padding, frames), begin = std::min(delay_, end);
    delay_ -= begin;
    decoded.resize(end * channels);
    decoded.erase(decoded.begin(), decoded.begin() + static_cast<std::ptrdiff_t>(begin * channels));
  }

  const std::shared_ptr<media::MatroskaReader> reader_;
  const std::size_t track_;
  const MatroskaAudioLimits limits_;
  bool isOpus_ = false;
  std::size_t next_ = 0;
  std::size_t delay_ = 0;  // frames that are still to be cut at the start
  std::vector<std::uint8_t> bytes_;
};

}  // namespace

std::unique_ptr<PcmDecoder> OpenMatroskaAudio(std::shared_ptr<media::MatroskaReader> reader, std::size_t track,
                                              std::string* error, const MatroskaAudioLimits& limits) {
  auto decoder = std::make_unique<MatroskaAudio>(std::move(reader), track, limits);
  if (decoder->rewind()) return decoder;
  if (error) *error = decoder->failure();
  return nullptr;
}

}  // namespace zadaradud::sound
