#include <algorithm>
#include <optional>

#include "Media/Matroska/MatroskaParser.h"

namespace zadaradud::media {
namespace {

using enum ErrorKind;

enum : std::uint32_t {
  kTimecode = 0xE7,
  kSimpleBlock = 0xA3,
  kEncryptedBlock = 0xAF,
  kBlockGroup = 0xA0,
  kBlock = 0xA1,
  kBlockDuration = 0x9B,
  kReferenceBlock = 0xFB,
  kDiscardPadding = 0x75A2,
};

constexpr std::uint8_t kKeyFrameFlag = 0x80, kInvisibleFlag = 0x08;
constexpr std::uint64_t kMaxLaceTableBytes = 65536, kFramesPerLookAtTheClock = 1024;

std::int64_t SignExtended(std::uint64_t value, std::uint64_t bytes) {
  if (bytes == 0) return 0;
  const std::uint64_t unused = 64 - 8 * bytes;
  return static_cast<std::int64_t>(value << unused) >> unused;
}

std::optional<std::int64_t> Nanoseconds(std::int64_t ticks, std::int64_t moreTicks, std::uint64_t scale) {
  std::int64_t time;
  if (scale > INT64_MAX || __builtin_add_overflow(ticks, moreTicks, &time)) return std::nullopt;
  return __builtin_mul_overflow(time, scale, &time) ? std::nullopt : std::optional(time);
}

// No compressed picture is larger than four bytes a pixel.
std::uint64_t LargestFrameOf(const MatroskaTrack& track, std::uint64_t limit) {
  limit = std::min<std::uint64_t>(limit, UINT32_MAX);
  if (track.trackKind != MatroskaTrackKind::kVideo) return limit;
  const std::uint64_t pixels = std::min(std::uint64_t{track.pixelWidth} * track.pixelHeight, limit);
  return std::min(limit, std::max<std::uint64_t>(65536, 4 * pixels));
}

}  // namespace

bool MatroskaParser::scanProblem(const std::string& text, std::uint64_t offset, ErrorKind kind) {
  if (!videoKeyFrameSeen_) return fail(kind, text, offset);
  stopped_ = true;
  return warn(text + " (at offset " + std::to_string(offset) + "); the rest of the file is ignored");
}

bool MatroskaParser::timeBudgetOk(std::uint64_t offset) {
  if (std::chrono::steady_clock::now() < deadline_) return true;
  return fail(kLimitExceeded,
              "indexing the file took longer than the allowed " + std::to_string(options_.indexTimeBudgetMs) + " ms",
              offset);
}

std::uint64_t MatroskaParser::readNumber(const Element& element) const {
  std::uint8_t bytes[8] = {};
  source_.readAt(element.payloadOffset, bytes, element.size);
  return BigEndian({bytes, element.size});
}

bool MatroskaParser::scanCluster(const Element& cluster) {
  if (!timeBudgetOk(cluster.elementOffset)) return false;
  clusterTimecode_ = 0;
  if (cluster.end() > segmentEnd_) warn("the file ends inside a Cluster");
  const std::uint64_t end = cluster.unknownSize ? segmentEnd_ : std::min(cluster.end(), segmentEnd_);

  Element child;
  for (position_ = cluster.payloadOffset; position_ < end && !stopped_; position_ = child.end()) {
    bool cutShort = false;
    if (!readHeader(position_, end, child, &cutShort)) {
      if (!cutShort) return scanProblem("an element inside a Cluster is invalid", position_);
      return cluster.unknownSize || warn("the file ends inside a Cluster");
    }
    if (cluster.unknownSize && ebml::IsOuterId(child.id)) return true;
    if (child.unknownSize) return scanProblem("an element of unknown size inside a Cluster", position_);
    if (child.end() > end) return warn("the file ends inside an element of a Cluster");
    if (!scanClusterChild(child)) return false;
  }
  return true;
}

bool MatroskaParser::scanClusterChild(const Element& child) {
  switch (child.id) {
    case kTimecode:
      if (child.size > 8) return scanProblem("a Cluster Timecode is longer than 8 bytes", child.elementOffset);
      clusterTimecode_ = static_cast<std::int64_t>(readNumber(child));
      return clusterTimecode_ >= 0 || scanProblem("a Cluster Timecode is out of range", child.elementOffset);
    case kEncryptedBlock:
      return fail(kUnsupported, "encrypted blocks are not supported", child.elementOffset);
    case kBlockGroup:
      return scanBlockGroup(child);
    case kSimpleBlock:
      return handleBlock(child, nullptr);
    default:
      return true;
  }
}

bool MatroskaParser::scanBlockGroup(const Element& group) {
  GroupInfo facts;
  std::optional<Element> block;
  Element child;
  for (std::uint64_t at = group.payloadOffset; at < group.end(); at = child.end()) {
    if (!readHeader(at, group.end(), child)) return scanProblem("an element inside a BlockGroup is invalid", at);
    if (child.unknownSize || child.end() > group.end()) {
      return scanProblem("an element inside a BlockGroup extends past it", at);
    }
    if (child.id == kBlock && !block) block = child;
    if (child.id != kBlockDuration && child.id != kReferenceBlock && child.id != kDiscardPadding) continue;
    if (child.size > 8) return scanProblem("a BlockGroup number is longer than 8 bytes", at);
    const std::uint64_t number = readNumber(child);
    if (child.id == kBlockDuration && number <= INT64_MAX) facts.blockDuration = static_cast<std::int64_t>(number);
    if (child.id == kReferenceBlock) facts.hasReference = true;
    if (child.id == kDiscardPadding) facts.discardPadding = SignExtended(number, child.size);
  }
  return !block || handleBlock(*block, &facts);
}

bool MatroskaParser::handleBlock(const Element& block, const GroupInfo* group) {
  const std::uint64_t at = block.elementOffset;
  if (block.size <= 3) return scanProblem("a block is too short to hold its header", at);
  std::uint8_t bytes[16];
  ByteReader header({bytes, std::min<std::uint64_t>(block.size, sizeof bytes)});
  if (!ReadExact(source_, block.payloadOffset, bytes, header.size)) {
    return source_.ioFailed() ? fail(kReadFailed, "reading a block header failed", block.payloadOffset)
                              : scanProblem("the file ends inside a block header", at, kTruncated);
  }
  const auto number = ebml::ReadVint(header);
  if (!number) return scanProblem("a block's track number is invalid", at);
  const auto relativeTimecode = static_cast<std::int16_t>(header.u16());
  const std::uint8_t flags = header.u8();
  if (!header.ok) return scanProblem("a block is too short to hold its header", at);

  const auto track = std::ranges::find(reader_.tracks, number->value, &MatroskaTrack::number);
  if (track == reader_.tracks.end()) {
    return std::exchange(unknownTrackWarned_, true) ||
           warn("a block names track " + std::to_string(number->value) +
                ", which the file does not define; such blocks are skipped");
  }
  if (!track->supported) return true;
  const auto time = Nanoseconds(clusterTimecode_, relativeTimecode, reader_.timecodeScale);
  if (!time) return scanProblem("a block timestamp overflows", at);

  const std::uint64_t dataOffset = block.payloadOffset + header.pos;
  if (!parseLacing(static_cast<Lacing>(flags >> 1 & 3), dataOffset, block)) return false;
  if (stopped_) return true;

  MatroskaPacket first{.offset = dataOffset + lace_.bytes,
                       .time = *time,
                       .duration = track->defaultDuration,
                       .keyFrame = (flags & kKeyFrameFlag) != 0,
                       .invisible = (flags & kInvisibleFlag) != 0};
  if (group) {
    const std::int64_t duration = Nanoseconds(group->blockDuration, 0, reader_.timecodeScale).value_or(0);
    if (duration > 0) first.duration = duration / std::ssize(lace_.frameSizes);
    first.discardPadding = std::clamp<std::int64_t>(group->discardPadding, INT32_MIN, INT32_MAX);
    first.keyFrame = !group->hasReference;
  }
  return appendFrames(track - reader_.tracks.begin(), first, at);
}

bool MatroskaParser::parseLacing(Lacing lacing, std::uint64_t dataOffset, const Element& block) {
  const std::uint64_t at = block.elementOffset, dataBytes = block.end() - dataOffset;
  if (lacing == Lacing::kNone) {
    lace_.bytes = 0;
    lace_.frameSizes.assign(1, dataBytes);
    return true;
  }
  if (dataBytes == 0) return scanProblem("a laced block has no lace count", at);
  laceBytes_.resize(std::min(dataBytes, kMaxLaceTableBytes));
  if (!ReadExact(source_, dataOffset, laceBytes_.data(), laceBytes_.size())) {
    return scanProblem("the file ends inside a lace table", at, kTruncated);
  }
  if (laceBytes_[0] >= options_.maxLacedFrames) {
    return fail(kLimitExceeded, "a block holds " + std::to_string(laceBytes_[0] + 1) + " laced frames", at);
  }
  if (const char* const fault = ReadLaceTable(lacing, laceBytes_, dataBytes, lace_)) return scanProblem(fault, at);
  return spendMetadata(lace_.bytes, at);
}

bool MatroskaParser::appendFrames(std::size_t track, MatroskaPacket frame, std::uint64_t blockOffset) {
  const bool video = reader_.tracks[track].trackKind == MatroskaTrackKind::kVideo;
  const std::uint64_t largest = LargestFrameOf(reader_.tracks[track], options_.maxFrameBytes);
  bool timeOverflowed = false;
  frame.keyFrame |= !video;
  for (const std::uint64_t size : lace_.frameSizes) {
    if (size > largest) {
      return scanProblem("a frame of " + std::to_string(size) + " bytes is larger than the track allows", blockOffset);
    }
    if (frameCount_ >= options_.maxFrames) {
      return fail(kLimitExceeded, "the file has more than " + std::to_string(options_.maxFrames) + " frames",
                  blockOffset);
    }
    if (timeOverflowed) return scanProblem("a laced frame timestamp overflows", blockOffset);
    frame.size = static_cast<std::uint32_t>(size);
    reader_.packets[track].push_back(frame);
    videoKeyFrameSeen_ |= frame.keyFrame && track == reader_.videoTrack;
    if (++frameCount_ % kFramesPerLookAtTheClock == 0 && !timeBudgetOk(blockOffset)) return false;

    frame.offset += size;
    frame.keyFrame = !video;
    timeOverflowed = __builtin_add_overflow(frame.time, frame.duration, &frame.time);
  }
  return true;
}

}  // namespace zadaradud::media
