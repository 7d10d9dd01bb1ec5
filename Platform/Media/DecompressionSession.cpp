#include "Platform/Media/DecompressionSession.h"

#include <algorithm>
#include <new>
#include <thread>
#include <utility>

#include "Platform/Dispatch/SerialQueue.h"
#include "Platform/Media/PictureCopier.h"

extern "C" {
#include <libavcodec/avcodec.h>
}

namespace media {
namespace {

// More than a codec can hold pictures: each of them may fail once.
constexpr int kMostErrorsInARow = 64;

struct Release {
  void operator()(AVCodecContext* context) const { avcodec_free_context(&context); }
  void operator()(AVFrame* frame) const { av_frame_free(&frame); }
  void operator()(AVPacket* packet) const { av_packet_free(&packet); }
};
template <class T>
using Owned = std::unique_ptr<T, Release>;

const AVCodec* findCodec(uint32_t codec) {
  switch (codec) {
    case fourCharacterCode("avc1"):
      return avcodec_find_decoder_by_name("h264");
    case fourCharacterCode("hvc1"):
      return avcodec_find_decoder_by_name("hevc");
    case fourCharacterCode("vp09"):
      return avcodec_find_decoder_by_name("vp9");
    case fourCharacterCode("av01"):
      return avcodec_find_decoder_by_name("libdav1d");  // the one called "av1" only drives hardware
    default:
      return nullptr;
  }
}

Status openCodec(const FormatDescription& format, const SessionOptions& options, Owned<AVCodecContext>& context) {
  const AVCodec* const codec = findCodec(format.codec);
  if (!codec) return kNoDecoder;
  context.reset(avcodec_alloc_context3(codec));
  if (!context) return kOutOfMemory;
  context->extradata = static_cast<uint8_t*>(av_mallocz(format.record.size() + AV_INPUT_BUFFER_PADDING_SIZE));
  if (!context->extradata) return kOutOfMemory;
  std::ranges::copy(format.record, context->extradata);
  context->extradata_size = int(format.record.size());
  context->max_pixels = kMaxPicturePixels;
  context->thread_count = int(decoderThreadsFor(format.width, format.height));
  // Of an H.264 stream that does not state its depth, pictures are lost until the decoder has guessed it.
  if (codec->id == AV_CODEC_ID_H264) context->has_b_frames = int(options.reorderDepth);
  return avcodec_open2(context.get(), codec, nullptr);
}

class SoftwareSession final : public DecompressionSession {
 public:
  SoftwareSession(Owned<AVCodecContext> context, Owned<AVFrame> frame, PictureCopier copier, SessionCallbacks callbacks)
      : context_(std::move(context)),
        frame_(std::move(frame)),
        copier_(std::move(copier)),
        callbacks_(std::move(callbacks)) {}

  bool usingHardware() const override { return false; }

  Status decode(const CompressedSample& sample, uint64_t tag) override {
    const std::shared_ptr<AVPacket> packet(av_packet_alloc(), Release());
    if (!packet || av_new_packet(packet.get(), int(sample.bytes.size())) < 0) return kOutOfMemory;
    std::ranges::copy(sample.bytes, packet->data);
    packet->pts = sample.pts;
    packet->dts = sample.dts;
    packet->duration = sample.duration;
    packet->flags = sample.keyFrame ? AV_PKT_FLAG_KEY : 0;
    worker_.post([this, packet, tag] {
      // To libavcodec an empty packet means the end of the stream.
      callbacks_.done(tag, packet->size > 0 ? avcodec_send_packet(context_.get(), packet.get()) : 0);
      deliverPictures();
    });
    return 0;
  }

  Status finish() override {
    worker_.post([this] {
      avcodec_send_packet(context_.get(), nullptr);
      deliverPictures();
    });
    return discard();
  }

  Status discard() override {
    worker_.post([this] { avcodec_flush_buffers(context_.get()); });
    worker_.drain();
    return 0;
  }

 private:
  // Leaves the codec with nothing to give, so that it takes the next packet.
  void deliverPictures() {
    for (int errors = 0; errors < kMostErrorsInARow;) {
      const int result = avcodec_receive_frame(context_.get(), frame_.get());
      if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
      errors = result < 0 ? errors + 1 : 0;
      if (result == 0) callbacks_.picture(takePicture());
    }
  }

  DecodedPicture takePicture() {
    DecodedPicture picture{.pts = frame_->pts};
    try {
      picture.buffer = copier_.copy(*frame_, picture.refusal);
    } catch (const std::bad_alloc&) {
      picture.refusal = "video too large for the memory that is left";
    }
    av_frame_unref(frame_.get());
    return picture;
  }

  const Owned<AVCodecContext> context_;
  const Owned<AVFrame> frame_;
  PictureCopier copier_;
  const SessionCallbacks callbacks_;
  dispatch::SerialQueue worker_{"video decoder"};  // last, so that it ends first
};

}  // namespace

bool canDecode(uint32_t codec) { return findCodec(codec) != nullptr; }

unsigned decoderThreadsFor(uint32_t width, uint32_t height) {
  constexpr uint64_t kPixelsPerThread = 960 * 540;
  const uint64_t most = std::clamp(std::thread::hardware_concurrency(), 1u, 4u);
  return unsigned(std::clamp<uint64_t>((uint64_t(width) * height + kPixelsPerThread - 1) / kPixelsPerThread, 1, most));
}

std::unique_ptr<DecompressionSession> makeDecompressionSession(const FormatDescription& format,
                                                               const SessionOptions& options,
                                                               SessionCallbacks callbacks, Status& status) {
  Owned<AVCodecContext> context;
  Owned<AVFrame> frame(av_frame_alloc());
  status = frame ? openCodec(format, options, context) : kOutOfMemory;
  if (status != 0) return nullptr;
  return std::make_unique<SoftwareSession>(std::move(context), std::move(frame),
                                           PictureCopier(format.attachments, options.fullRange), std::move(callbacks));
}

}  // namespace media
