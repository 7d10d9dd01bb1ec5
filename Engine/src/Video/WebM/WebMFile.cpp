#include "Video/WebM/WebMFile.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

#include "Audio/Decoding/MatroskaAudio.h"
#include "Media/Decoding/VtFrameDecoder.h"
#include "Video/WebM/WebMAudioReader.h"
#include "Video/WebM/WebMVideoReader.h"

namespace zadaradud::video {
namespace {

using enum ZVWebMErrorCode;
using media::MatroskaCodec;

std::nullptr_t Refuse(ZVWebMError* error, ZVWebMError refusal) {
  if (error) *error = std::move(refusal);
  return nullptr;
}

std::string NameOf(MatroskaCodec codec) {
  constexpr const char* kNames[] = {"", "VP9", "AV1", "H.264", "HEVC", "VP8", "Opus", "Vorbis", "AAC", "MP3"};
  return kNames[static_cast<int>(codec)];
}

// The reader names a codec that it refuses by its id.
std::string FormatNamedIn(std::string_view message) {
  constexpr std::string_view kBefore = "codec ";
  const std::size_t found = message.find(kBefore);
  if (found == message.npos) return "";
  message.remove_prefix(found + kBefore.size());
  const std::string_view id = message.substr(0, message.find(' '));
  const MatroskaCodec codec = media::MatroskaCodecOf(id);
  if (codec != MatroskaCodec::kUnknown && codec <= MatroskaCodec::kVp8) return NameOf(codec);
  if (id.starts_with("V_MPEG4") || id == "V_MS/VFW/FOURCC") return "MPEG-4";
  return std::string(id.starts_with("V_MPEG") ? "MPEG" : id == "V_THEORA" ? "Theora" : id);
}

ZVWebMError ErrorOf(const media::Error& fault) {
  switch (fault.kind) {
    case media::ErrorKind::kReadFailed:
      return {kCannotRead, Describe(fault)};
    case media::ErrorKind::kNotThisFormat:
      return {kNotThisFormat, Describe(fault)};
    case media::ErrorKind::kUnsupported:
      return {kUnsupported, Describe(fault), FormatNamedIn(fault.message)};
    default:
      return {kOther, Describe(fault)};
  }
}

PictureSize StoredSizeOf(const media::VideoStreamInfo& info) {
  if (info.displayWidth != 0 && info.displayHeight != 0) return {info.displayWidth, info.displayHeight};
  const auto [num, den] = info.pixelAspect;
  const double width = num > 0 && den > 0 ? std::round(static_cast<double>(num) / den * info.width) : info.width;
  return {static_cast<std::uint32_t>(std::min<double>(width, UINT32_MAX)), info.height};
}

// Empty for a track that can be played.
std::string WhyNotPlayed(const media::MatroskaTrack& track, std::size_t packets) {
  if (!track.supported) return track.unsupportedReason;
  if (packets == 0) return "the audio track has no packets";
  if (track.codec == MatroskaCodec::kOpus) {
    const auto& head = track.codecPrivate;
    const bool monoOrStereo = head.size() > 18 && head[18] == 0 && head[9] < 3;
    return monoOrStereo ? "" : "Opus audio with more than two channels is not played";
  }
  if (track.codec == MatroskaCodec::kVorbis || track.channels <= 2) return "";
  return NameOf(track.codec) + " audio with " + std::to_string(track.channels) + " channels is not played";
}

}  // namespace

std::shared_ptr<const ZVWebMFile> ZVWebMFile::openAtPath(const std::string& path, ZVWebMError* error) {
  media::Error fault;
  auto source = media::OpenFileByteSource(path, &fault);
  return source ? openSource(std::move(source), error) : Refuse(error, ErrorOf(fault));
}

std::shared_ptr<const ZVWebMFile> ZVWebMFile::openWithData(std::span<const std::uint8_t> bytes, ZVWebMError* error) {
  return openSource(media::MakeMemoryByteSource({bytes.begin(), bytes.end()}), error);
}

std::shared_ptr<const ZVWebMFile> ZVWebMFile::openSource(std::shared_ptr<media::ByteSource> source,
                                                         ZVWebMError* error) {
  media::Error fault;
  auto reader = media::MatroskaReader::Open(std::move(source), &fault);
  if (!reader) return Refuse(error, ErrorOf(fault));
  std::shared_ptr<ZVWebMFile> file(new ZVWebMFile);
  return file->adopt(std::move(reader), error) ? file : nullptr;
}

bool ZVWebMFile::adopt(std::shared_ptr<media::MatroskaReader> reader, ZVWebMError* error) {
  reader_ = std::move(reader);
  videoCodecName = NameOf(reader_->tracks[reader_->videoTrack].codec);
  std::vector<std::uint8_t> keyFrame;
  reader_->readSample(reader_->keyframes.indices.front(), &keyFrame, nullptr);
  const auto& vp9 = reader_->vp9Header;
  if (std::string text; !MakeStreamFormat(reader_->info, vp9 ? &*vp9 : nullptr, keyFrame, &format_, &text)) {
    const bool unsupported = text.starts_with(media::kFormatNotSupported);
    Refuse(error, unsupported ? ZVWebMError{kUnsupported, text, videoCodecName} : ZVWebMError{kOther, text});
    return false;
  }
  containerName = reader_->docType == "webm" ? "WebM" : "Matroska";
  describeVideo();
  describeAudio();
  return true;
}

void ZVWebMFile::describeVideo() {
  const media::VideoStreamInfo& info = reader_->info;
  orientation_ = media::ClassifyDisplayMatrix(info.displayMatrix).value_or(media::Orientation::kUpright);
  codedSize = {info.width, info.height};
  presentationSize = storedSize_ = StoredSizeOf(info);
  if (transformSwapsAxes()) std::swap(presentationSize.width, presentationSize.height);

  firstPresentationTime = std::ranges::min(reader_->samples, {}, &media::Sample::pts).pts;
  duration = std::max<std::int64_t>(media::SaturatedDifference(info.endTime, firstPresentationTime), 0);
  frameCount = reader_->samples.size();
  if (const auto [num, den] = info.minFrameDuration; num > 0) nominalFrameRate = static_cast<double>(den) / num;
}

void ZVWebMFile::describeAudio() {
  const auto track = std::ranges::find_if(reader_->tracks, [](const media::MatroskaTrack& each) {
    return each.trackKind == media::MatroskaTrackKind::kAudio && each.enabled;
  });
  if (track == reader_->tracks.end()) return;
  audioTrack_ = track - reader_->tracks.begin();
  if (track->codec >= MatroskaCodec::kOpus) audioCodecName = NameOf(track->codec);
  audioUnavailableReason = WhyNotPlayed(*track, reader_->packets[audioTrack_].size());
  hasPlayableAudio = audioUnavailableReason.empty();
}

AffineTransform ZVWebMFile::preferredTransform() const {
  const auto [a, b, c, d] = media::LinearPartOf(orientation_);
  const double width = storedSize_.width, height = storedSize_.height;
  return {1.0 * a, 1.0 * b, 1.0 * c, 1.0 * d, (a < 0) * width + (c < 0) * height, (b < 0) * width + (d < 0) * height};
}

AffineTransform ZVWebMFile::layerTransform() const {
  const AffineTransform turn = preferredTransform();
  return {turn.a, -turn.b, -turn.c, turn.d};
}

std::unique_ptr<ZVWebMVideoReader> ZVWebMFile::makeVideoReader() const {
  return std::make_unique<ZVWebMVideoReader>(shared_from_this());
}

std::unique_ptr<ZVWebMAudioReader> ZVWebMFile::makeAudioReader(ZVWebMError* error) const {
  std::string text = audioUnavailableReason.empty() ? "the file has no audio" : audioUnavailableReason;
  auto decoder = hasPlayableAudio ? sound::OpenMatroskaAudio(reader_, audioTrack_, &text, {64 << 20}) : nullptr;
  if (!decoder) return Refuse(error, {kUnsupported, text, audioCodecName});
  return std::make_unique<ZVWebMAudioReader>(std::move(decoder), reader_->packets[audioTrack_].front().time);
}

std::optional<PosterImage> ZVWebMFile::copyPosterImageAtTime(std::int64_t time) const {
  const std::size_t key = *reader_->findVideoKeyframeAtOrBefore(time);
  const media::Sample& sample = reader_->samples[key];
  const auto decoder = media::VtFrameDecoder::Create(format_, reader_->info.timescale, 0, {}, nullptr);
  std::vector<std::uint8_t> bytes;
  media::DecodedFrame decoded;
  VideoTextureFrame frame;
  // A drain returns when the picture is there.
  if (!decoder || !reader_->readSample(key, &bytes, nullptr) ||
      decoder->submit(bytes, {sample.pts, sample.dts, sample.duration}, true, nullptr) !=
          media::SubmitResult::kAccepted ||
      !decoder->drain(nullptr) || decoder->receive(decoded, {}, nullptr) != media::ReceiveResult::kFrame ||
      !AdoptPixelBufferAsVideoFrame(decoded.image, frame, nullptr)) {
    return std::nullopt;
  }
  PosterImage image = MakePosterImage(frame);
  const bool asItIs = orientation_ == media::Orientation::kUpright && image.size == storedSize_;
  if (asItIs || !media::CheckPictureSize(presentationSize.width, presentationSize.height, nullptr)) return image;
  return DrawUpright(image, orientation_, presentationSize);
}

}  // namespace zadaradud::video
