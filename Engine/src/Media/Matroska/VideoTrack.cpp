#include <algorithm>

#include "Media/Codecs/CodecConfig.h"
#include "Media/Matroska/MatroskaParser.h"

namespace zadaradud::media {
namespace {

using enum ErrorKind;

constexpr std::uint64_t kDisplayInPixels = 0, kDisplayAsAspectRatio = 3;
constexpr std::uint32_t kVp9HeaderBytes = 32;

void DescribeCodec(const MatroskaTrack& track, VideoStreamInfo& info) {
  const auto is = [&](std::uint32_t codec, std::uint32_t configType) {
    info.codec = codec;
    info.configType = configType;
    if (configType) info.config = track.codecPrivate;
  };
  if (track.codec == MatroskaCodec::kVp9) is(FourCC("vp09"), 0);
  if (track.codec == MatroskaCodec::kAv1) is(FourCC("av01"), track.codecPrivate.empty() ? 0 : FourCC("av1C"));
  if (track.codec == MatroskaCodec::kH264) is(FourCC("avc1"), FourCC("avcC"));
  if (track.codec == MatroskaCodec::kHevc) is(FourCC("hvc1"), FourCC("hvcC"));
}

void DescribePicture(const MatroskaTrack& track, VideoStreamInfo& info) {
  info.width = track.pixelWidth;
  info.height = track.pixelHeight;
  info.displayMatrix = track.displayMatrix;
  info.colour = track.colour;
  if (track.bitsPerChannel) info.bitDepth = track.bitsPerChannel;
  if (track.displayWidth == 0 || track.displayHeight == 0) return;
  if (track.displayUnit == kDisplayInPixels) {
    info.displayWidth = track.displayWidth;
    info.displayHeight = track.displayHeight;
  }
  const auto across = static_cast<std::int64_t>(std::uint64_t{track.displayWidth} * track.pixelHeight);
  const auto down = static_cast<std::int64_t>(std::uint64_t{track.displayHeight} * track.pixelWidth);
  const bool hasAspect = track.displayUnit == kDisplayInPixels || track.displayUnit == kDisplayAsAspectRatio;
  if (hasAspect && across != down) info.pixelAspect = MakeRational(across, down);
}

// 0 when no two times differ.
std::int64_t SmallestStep(const std::vector<std::int64_t>& sortedTimes) {
  std::int64_t smallest = 0;
  for (std::size_t i = 1; i < sortedTimes.size(); ++i) {
    const std::int64_t step = SaturatedDifference(sortedTimes[i], sortedTimes[i - 1]);
    if (step > 0 && (smallest == 0 || step < smallest)) smallest = step;
  }
  return smallest;
}

// Matroska states no decode times. They are the times of presentation, sorted, and moved back until none is late.
void BuildSamples(MatroskaReader& reader) {
  const std::vector<MatroskaPacket>& frames = reader.packets[reader.videoTrack];
  std::vector<std::int64_t> sorted(frames.size());
  std::ranges::transform(frames, sorted.begin(), &MatroskaPacket::time);
  if (!std::ranges::is_sorted(sorted)) std::ranges::sort(sorted);
  std::int64_t shift = 0;
  for (std::size_t i = 0; i < frames.size(); ++i)
    shift = std::max(shift, SaturatedDifference(sorted[i], frames[i].time));

  const std::int64_t minStep = SmallestStep(sorted);
  const std::int64_t stated = reader.tracks[reader.videoTrack].defaultDuration;
  VideoStreamInfo& info = reader.info;
  reader.samples.reserve(frames.size());
  for (std::size_t i = 0; i < frames.size(); ++i) {
    const MatroskaPacket& frame = frames[i];
    const std::int64_t duration = frame.duration > 0 ? frame.duration : stated > 0 ? stated : minStep;
    reader.samples.push_back(
        {frame.offset, SaturatedDifference(sorted[i], shift), frame.time, duration, frame.size, frame.keyFrame});
    info.endTime = std::max(info.endTime, SaturatedSum(frame.time, duration));
  }
  if (info.endTime > 0) info.duration = info.endTime;

  if (minStep > 0) {
    info.minFrameDuration = MakeRational(minStep, kNanosecondsPerSecond);
    info.averageFrameDuration = MakeRational(SaturatedDifference(sorted.back(), sorted.front()),
                                             (std::ssize(sorted) - 1) * kNanosecondsPerSecond);
  } else if (const std::int64_t only = stated > 0 ? stated : frames[0].duration; only > 0) {
    info.minFrameDuration = info.averageFrameDuration = MakeRational(only, kNanosecondsPerSecond);
  }
}

}  // namespace

bool MatroskaParser::chooseVideoTrack() {
  const auto& tracks = reader_.tracks;
  const auto merit = [](const MatroskaTrack& track) {
    if (track.trackKind != MatroskaTrackKind::kVideo) return 0;
    return track.supported ? 2 + track.enabled : 1;
  };
  const auto best = std::ranges::max_element(tracks, {}, merit);
  if (best == tracks.end() || merit(*best) == 0) return fail(kUnsupported, "the file has no video track", 0);
  if (!best->supported) return fail(kUnsupported, best->unsupportedReason, 0);
  reader_.videoTrack = best - tracks.begin();
  return validateVideoTrack();
}

bool MatroskaParser::validateVideoTrack() {
  const MatroskaTrack& track = reader_.tracks[reader_.videoTrack];
  if (track.pixelWidth == 0 || track.pixelHeight == 0) {
    return fail(kCorrupt, "the video track has no PixelWidth or PixelHeight", 0);
  }
  VideoStreamInfo& info = reader_.info;
  DescribeCodec(track, info);
  if (SummarizeCodecConfig(info.configType, info.config, &info.bitDepth, &info.colour)) return true;
  return fail(kCorrupt,
              track.codec == MatroskaCodec::kAv1 ? "the V_AV1 track's CodecPrivate is not an av1C record"
                                                 : "the " + track.codecId + " track has no valid CodecPrivate record",
              0);
}

bool MatroskaParser::finish() {
  const MatroskaTrack& track = reader_.tracks[reader_.videoTrack];
  DescribePicture(track, reader_.info);
  reader_.info.trackId = track.number;
  reader_.info.timescale = kNanosecondsPerSecond;
  reader_.info.duration = reader_.segmentDuration;
  if (!options_.indexClusters) return true;

  if (reader_.packets[reader_.videoTrack].empty()) return fail(kCorrupt, "the video track has no frames", 0);
  BuildSamples(reader_);
  reader_.keyframes.build(reader_.samples);
  if (reader_.keyframes.indices.empty()) return fail(kCorrupt, "the video track has no key frame", 0);
  if (track.codec == MatroskaCodec::kVp9) readVp9KeyFrame();
  return true;
}

void MatroskaParser::readVp9KeyFrame() {
  const Sample& sample = reader_.samples[reader_.keyframes.indices.front()];
  std::vector<std::uint8_t> bytes = reader_.tracks[reader_.videoTrack].stripPrefix;
  const std::size_t prefix = bytes.size(), count = std::min(sample.size, kVp9HeaderBytes);
  bytes.resize(prefix + count);
  if (!ReadExact(source_, sample.offset, bytes.data() + prefix, count)) return;

  Vp9FrameHeader header;
  Error error;
  if (!ParseVp9UncompressedHeader(bytes, &header, &error)) {
    warn("the first VP9 key frame's header could not be read: " + Describe(error));
  } else if (header.keyFrame) {
    reader_.vp9Header = header;
    reader_.info.bitDepth = header.bitDepth;
  }
}

}  // namespace zadaradud::media
