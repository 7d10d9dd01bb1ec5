#include "Audio/Decoding/SoundFile.h"

#include <utility>

#include "Audio/Decoding/PacketDecoder.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

namespace zadaradud::sound {
namespace {

constexpr int kBufferBytes = 16384;

int ReadBytes(void* file, std::uint8_t* buffer, int size) {
  const std::size_t count = static_cast<fs::IBinaryStream*>(file)->Read(buffer, static_cast<std::size_t>(size));
  return count == 0 ? AVERROR_EOF : static_cast<int>(count);
}

std::int64_t Seek(void* opaque, std::int64_t offset, int whence) {
  auto& file = *static_cast<fs::IBinaryStream*>(opaque);
  if (whence & AVSEEK_SIZE) return file.Size();
  whence &= ~AVSEEK_FORCE;
  const bool moved = whence == SEEK_SET   ? file.SeekSet(offset)
                     : whence == SEEK_CUR ? file.SeekCur(offset)
                                          : file.SeekEnd(offset);
  return moved ? file.Tell() : AVERROR(EINVAL);
}

// The containers could hold any of hundreds of codecs, few of which have met many hostile files.
bool IsUsualCodec(AVCodecID codec) {
  const bool plain = codec >= AV_CODEC_ID_PCM_S16LE && codec < AV_CODEC_ID_ADPCM_IMA_QT;
  return plain || codec == AV_CODEC_ID_ADPCM_MS || codec == AV_CODEC_ID_ADPCM_IMA_WAV || codec == AV_CODEC_ID_VORBIS ||
         codec == AV_CODEC_ID_OPUS || codec == AV_CODEC_ID_MP3 || codec == AV_CODEC_ID_FLAC ||
         codec == AV_CODEC_ID_AAC || codec == AV_CODEC_ID_ALAC;
}

class SoundFile final : public PacketDecoder {
 public:
  explicit SoundFile(std::shared_ptr<fs::IBinaryStream> file) : file_(std::move(file)) {}
  ~SoundFile() override { close(); }

 private:
  // Anew each time: a seek to the start does not give the first samples again in every format.
  bool start() override {
    close();
    if (file_->Size() == 0) return fail("the file is empty");
    if (!file_->SeekSet(0) || !openContainer())
      return fail("the file is cut, damaged, or not Ogg, MP3, WAV, FLAC or M4A");
    for (unsigned i = 0; i < container_->nb_streams; ++i) {
      const AVStream& stream = *container_->streams[i];
      if (!IsUsualCodec(stream.codecpar->codec_id)) continue;
      codec = avcodec_alloc_context3(avcodec_find_decoder(stream.codecpar->codec_id));
      if (!codec || avcodec_parameters_to_context(codec, stream.codecpar) < 0) break;
      codec->pkt_timebase = stream.time_base;
      track_ = stream.index;
      return true;
    }
    return fail("the file holds no audio that can be decoded");
  }

  bool decodeNext() override {
    const int status = av_read_frame(container_, packet);
    if (status < 0) return status != AVERROR_EOF && fail("the file is damaged");
    if (packet->stream_index == track_) decode(packet);
    av_packet_unref(packet);
    return true;
  }

  bool openContainer() {
    bytes_ = avio_alloc_context(static_cast<unsigned char*>(av_malloc(kBufferBytes)), kBufferBytes, 0, file_.get(),
                                ReadBytes, nullptr, Seek);
    if (!bytes_ || !(container_ = avformat_alloc_context())) return false;
    container_->pb = bytes_;
    // A "sound" may be a list of other files or addresses.
    container_->format_whitelist = av_strdup("ogg,mp3,wav,flac,mov");
    container_->protocol_whitelist = av_strdup("none");
    return avformat_open_input(&container_, "", nullptr, nullptr) >= 0;
  }

  void close() {
    avformat_close_input(&container_);
    if (bytes_) av_freep(&bytes_->buffer);
    avio_context_free(&bytes_);
  }

  const std::shared_ptr<fs::IBinaryStream> file_;
  AVIOContext* bytes_ = nullptr;
  AVFormatContext* container_ = nullptr;
  int track_ = 0;
};

}  // namespace

std::unique_ptr<PcmDecoder> OpenSoundFile(std::shared_ptr<fs::IBinaryStream> file, std::string* error) {
  auto decoder = std::make_unique<SoundFile>(std::move(file));
  if (decoder->rewind()) return decoder;
  if (error) *error = decoder->failure();
  return nullptr;
}

}  // namespace zadaradud::sound
