#include "Video/NativeVideoBackend.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "Media/Codecs/NalUnits.h"
#include "Scene/Image.h"
#include "Utils/Log.h"

namespace zadaradud::video {
namespace {

using enum VideoDecodeStatus;
using media::Fail;

constexpr std::chrono::milliseconds kWaitForBusyDecoder{50};

double SecondsOf(media::Rational step, double otherwise) {
  return step.num > 0 && step.den > 0 ? static_cast<double>(step.num) / step.den : otherwise;
}

std::string WhyNotRead(Container container, const media::Error& fault) {
  if (container == Container::kIsoBmff) return "failed to read the MP4 file: " + Describe(fault);
  const bool unsupported = fault.kind == media::ErrorKind::kUnsupported;
  return (unsupported ? media::kFormatNotSupported : "failed to read the WebM file: ") + Describe(fault);
}

}  // namespace

std::uint64_t NativeVideoPayloadSpillBytes() {
  constexpr std::uint64_t kDefault = 8 << 20;
  const char* const text = std::getenv("ZORVANE_VIDEO_SPILL_BYTES");
  if (!text) return kDefault;
  char* end = nullptr;
  const std::uint64_t bytes = std::strtoull(text, &end, 10);
  return end != text && *end == '\0' ? bytes : kDefault;
}

std::string WhyNoClip(const Image* image) {
  if (!image) return "video texture has no image";
  return image->header.isClip ? "" : "image is not marked as a video texture";
}

NativeVideoBackend::NativeVideoBackend(std::shared_ptr<const Image> image) : openError_(WhyNoClip(image.get())) {
  if (!openError_.empty()) return;
  name_ = image->name;
  mediaPath_ = image->clipPath;
  if (!mediaPath_.empty()) return;
  if (image->slots.empty() || image->slots[0].levels.empty()) {
    openError_ = "video texture has no mip payload";
  } else if (const ImageData& level = image->slots[0].levels[0]; level.pixels && level.byteSize > 0) {
    payload_ = media::MakeMemoryByteSource(image, level.pixels.get(), level.byteSize);
  }
}

NativeVideoBackend::NativeVideoBackend(std::string mediaPath)
    : name_(mediaPath), openError_(mediaPath.empty() ? kEmptyMediaPath : ""), mediaPath_(std::move(mediaPath)) {}

bool NativeVideoBackend::notCancelled(std::string* error) const {
  return !cancelled_ || Fail(error, "video decoding was cancelled");
}

bool NativeVideoBackend::open(std::string* error) {
  if (!openError_.empty()) return Fail(error, openError_);
  if (!notCancelled(error) || !openReader(error) || !notCancelled(error) || !openDecoder(error)) return false;

  const auto& samples = clip_->samples();
  timing_ = {clip_->durationSeconds(), SecondsOf(clip_->info().averageFrameDuration, timing_.frameDurationSeconds),
             SecondsOf(clip_->info().minFrameDuration, 0)};
  nextSample_ = clip_->keyframes().indices.front();
  endSample_ = samples.size();
  while (endSample_ > 0 && samples[endSample_ - 1].pts >= clip_->cutAt()) --endSample_;
  spillLargePayload();
  return true;
}

bool NativeVideoBackend::openReader(std::string* error) {
  media::Error fault;
  const auto source = mediaPath_.empty() ? payload_ : media::OpenFileByteSource(mediaPath_, &fault);
  if (!source) {
    return Fail(
        error, mediaPath_.empty() ? "video texture payload is empty" : "failed to open video file: " + Describe(fault));
  }
  const Container container = ContainerOf(*source);
  if (container == Container::kUnknown) {
    return Fail(error, media::kFormatNotSupported + "the container is not MP4, QuickTime, WebM or Matroska");
  }
  clip_ = ClipReader::Open(container, source, &fault);
  return clip_ || Fail(error, WhyNotRead(container, fault));
}

std::optional<DisplayTransform> NativeVideoBackend::displayOf(std::uint32_t width, std::uint32_t height,
                                                              std::string* error) const {
  const auto display = ResolveVideoDisplayTransform(clip_->info().displayMatrix, width, height);
  if (!display) Fail(error, kInvalidDisplayTransform);
  return display && media::CheckPictureSize(display->width, display->height, error) ? display : std::nullopt;
}

bool NativeVideoBackend::openDecoder(std::string* error) {
  const media::VideoStreamInfo& info = clip_->info();
  const auto display = displayOf(info.width, info.height, error);
  if (!display) return false;
  if (info.timescale < 1) return Fail(error, "the video has no usable time scale");
  if (clip_->keyframes().indices.empty()) return Fail(error, "the video has no key frame");
  if (media::Error fault; !clip_->readSample(clip_->keyframes().indices.front(), &packet_, &fault)) {
    return Fail(error, "failed to read the first video sample: " + Describe(fault));
  }
  media::StreamFormat format;
  if (!MakeStreamFormat(info, clip_->vp9Header(), packet_, &format, error)) return false;
  const std::size_t depth = media::ReorderDepth(clip_->samples());
  decoder_ = media::VtFrameDecoder::Create(std::move(format), info.timescale, depth, {}, error);
  liveDecoder_ = decoder_.get();
  if (!decoder_ || !notCancelled(error)) return false;
  ZLOG_INFO("native video \"%s\": %s %ux%u, %zu samples, reorder depth %zu, %s decoder", name_.c_str(),
            media::FourCCString(info.codec).c_str(), display->width, display->height, clip_->samples().size(), depth,
            decoder_->usingHardware() ? "hardware" : "software");
  return true;
}

void NativeVideoBackend::spillLargePayload() {
  if (!payload_ || payload_->size() <= NativeVideoPayloadSpillBytes()) return;
  media::Error fault;
  const auto file = media::MakeSpilledByteSource(payload_->view(0, payload_->size()), payload_->size(), &fault);
  if (!file) {
    ZLOG_ERROR("native video \"%s\": could not move the payload out of memory (%s); keeping it resident", name_.c_str(),
               Describe(fault).c_str());
  } else if (auto copy = ClipReader::Open(ContainerOf(*payload_), file, &fault)) {
    clip_ = std::move(copy);
    payload_.reset();
  } else {
    ZLOG_ERROR("native video \"%s\": the copy of the payload did not read back (%s); keeping it resident",
               name_.c_str(), Describe(fault).c_str());
  }
}

VideoDecodeResult NativeVideoBackend::decodeNext(DecodedPosition& position, std::string* error) {
  for (;; discardFrame()) {
    const VideoDecodeResult result = pump_.NextFrame(error);
    if (result != VideoDecodeResult::kFrameDecoded) return result;
    if (heldFrame_.pts < minPts_ || heldFrame_.pts >= clip_->cutAt()) continue;
    position = {static_cast<double>(heldFrame_.pts) / clip_->info().timescale, pump_.loopIndex()};
    return result;
  }
}

bool NativeVideoBackend::takeFrame(VideoTextureFrame& frame, std::string* error) {
  VideoTextureFrame taken;
  if (!AdoptPixelBufferAsVideoFrame(std::exchange(heldFrame_, {}).image, taken, error)) return false;
  if (clip_->info().displayMatrix != media::kIdentityDisplayMatrix) {
    const auto display = displayOf(taken.width, taken.height, error);
    if (!display) return false;
    taken.display = *display;
  }
  frame = std::move(taken);
  return true;
}

bool NativeVideoBackend::seek(double seconds, std::uint64_t loop, std::string* error) {
  if (!decoder_) return Fail(error, "the video decoder is not initialized");
  const std::int64_t ticks = std::llround(std::clamp(seconds * clip_->info().timescale, -9e18, 9e18));
  const auto key = clip_->keyframes().findAtOrBefore(clip_->samples(), ticks);
  if (!key) return Fail(error, "the video has no key frame to seek to");
  if (!restartAt(*key, error)) return false;
  minPts_ = std::max<std::int64_t>(clip_->samples()[*key].pts, 0);
  pump_.ResetForSeek(loop);
  return true;
}

bool NativeVideoBackend::restartAt(std::size_t sample, std::string* error) {
  if (!decoder_->reset(error)) return false;
  discardFrame();
  nextSample_ = sample;
  decoderBusy_ = false;
  minPts_ = 0;
  return true;
}

void NativeVideoBackend::cancel() {
  cancelled_ = true;
  if (media::VtFrameDecoder* const decoder = liveDecoder_) decoder->cancel();
}

void NativeVideoBackend::close() {
  liveDecoder_ = nullptr;
  discardFrame();
  decoder_.reset();
  clip_.reset();
  payload_.reset();
}

bool NativeVideoBackend::lateAndDisposable(const media::Sample& sample) const {
  const double endTicks = static_cast<double>(sample.pts) + std::max<std::int64_t>(sample.duration, 0);
  const double end = timing_.durationSeconds * pump_.loopIndex() + endTicks / clip_->info().timescale;
  return end <= skipBefore_ && media::IsDisposableSample(clip_->info(), packet_);
}

VideoDecodeStatus NativeVideoBackend::ReadPacket(std::string* error) {
  while (!cancelled_) {
    if (nextSample_ >= endSample_) return kDecodeEnd;
    if (media::Error fault; !clip_->readSample(nextSample_, &packet_, &fault)) {
      Fail(error, "failed to read a video sample: " + Describe(fault));
      return kDecodeError;
    }
    if (!lateAndDisposable(clip_->samples()[nextSample_++])) return kDecodeOk;
  }
  return kDecodeAgain;
}

VideoDecodeStatus NativeVideoBackend::SendPacket(std::string* error) {
  const media::Sample& sample = clip_->samples()[nextSample_ - 1];
  const auto result = decoder_->submit(packet_, {sample.pts, sample.dts, sample.duration}, sample.keyFrame, error);
  decoderBusy_ = result == media::SubmitResult::kBusy;
  if (result == media::SubmitResult::kAccepted) return kDecodeOk;
  return decoderBusy_ || cancelled_ ? kDecodeAgain : kDecodeError;
}

VideoDecodeStatus NativeVideoBackend::SendDrainRequest(std::string* error) {
  decoderBusy_ = true;
  return decoder_->drain(error) || cancelled_ ? kDecodeOk : kDecodeError;
}

VideoDecodeStatus NativeVideoBackend::ReceiveFrame(std::string* error) {
  switch (decoder_->receive(heldFrame_, decoderBusy_ ? kWaitForBusyDecoder : std::chrono::milliseconds(0), error)) {
    case media::ReceiveResult::kFrame:
      decoderBusy_ = false;
      return kDecodeOk;
    case media::ReceiveResult::kPending:
      return kDecodeAgain;
    case media::ReceiveResult::kEnd:
      return kDecodeEnd;
    default:
      return kDecodeError;
  }
}

bool NativeVideoBackend::RestartAtStreamStart(std::string* error) {
  return restartAt(clip_->keyframes().indices.front(), error);
}

}  // namespace zadaradud::video
