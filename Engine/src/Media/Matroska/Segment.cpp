#include <algorithm>
#include <optional>

#include "Media/Matroska/MatroskaParser.h"
#include "Media/Matroska/TrackEntry.h"

namespace zadaradud::media {
namespace {

using enum ErrorKind;

enum : std::uint32_t {
  kDocType = 0x4282,
  kDocTypeReadVersion = 0x4285,
  kEbmlReadVersion = 0x42F7,
  kEbmlMaxIdLength = 0x42F2,
  kEbmlMaxSizeLength = 0x42F3,
  kTimecodeScale = 0x2AD7B1,
  kDuration = 0x4489,
  kTrackEntry = 0xAE,
};

constexpr std::uint64_t kMaxEbmlHeaderBytes = 65536;

}  // namespace

bool MatroskaParser::readHeader(std::uint64_t position, std::uint64_t end, Element& header, bool* cutShort) {
  if (cutShort) *cutShort = false;
  std::uint8_t bytes[12];
  const std::size_t count =
      source_.readAt(position, bytes, end < position ? 0 : std::min<std::uint64_t>(sizeof bytes, end - position));
  if (source_.ioFailed()) return fail(kReadFailed, "reading an element header failed", position);

  ByteReader reader({bytes, count});
  const auto id = ebml::ReadVint(reader, 4);
  const auto size = id ? ebml::ReadVint(reader) : std::nullopt;
  if (!reader.ok) {
    const bool atEnd = position + count >= total_;
    if (cutShort) *cutShort = atEnd;
    return fail(atEnd ? kTruncated : kCorrupt, "an element header is cut short", position);
  }
  if (!size) return fail(kCorrupt, id ? "an element size is invalid" : "an element id is invalid", position);
  header = {id->asId(), position, position + reader.pos, size->unknown() ? 0 : size->value, size->unknown()};
  return true;
}

bool MatroskaParser::readPayload(const Element& header, std::uint64_t end, std::vector<std::uint8_t>& bytes) {
  if (header.unknownSize) {
    return fail(kCorrupt, "an element of unknown size where a sized element is required", header.elementOffset);
  }
  if (header.end() > end) {
    return fail(kTruncated, "an element extends past the end of its parent or of the file", header.elementOffset);
  }
  return spendMetadata(header.size, header.elementOffset) &&
         ReadVector(source_, header.payloadOffset, header.size, options_.maxHeaderBytes, &bytes, error_);
}

bool MatroskaParser::spendMetadata(std::uint64_t bytes, std::uint64_t offset) {
  metadataSpent_ += bytes;
  if (metadataSpent_ <= options_.maxHeaderBytes) return true;
  return fail(kLimitExceeded,
              "the file's headers are larger than " + std::to_string(options_.maxHeaderBytes) + " bytes", offset);
}

bool MatroskaParser::parseEbmlHeader() {
  if (total_ <= 3) return fail(kNotThisFormat, "too short to be a Matroska file", 0);
  Element header;
  if (!readHeader(0, total_, header) || header.id != ebml::kHeader) {
    return fail(kNotThisFormat, "the file does not start with an EBML header", 0);
  }
  if (header.unknownSize || header.size > kMaxEbmlHeaderBytes) {
    return fail(kCorrupt, "the EBML header has an invalid size", 0);
  }
  std::vector<std::uint8_t> bytes;
  if (!readPayload(header, total_, bytes)) return false;

  std::uint64_t ebmlVersion = 1, docTypeVersion = 1, idLength = 4, sizeLength = 8;
  const bool walked = ebml::WalkChildren(bytes, header.payloadOffset, error_, [&](std::uint32_t id, Bytes payload) {
    const auto number = ebml::Unsigned(payload);
    if (id == kDocType) reader_.docType = ebml::Text(payload);
    if (id == kEbmlReadVersion) ebmlVersion = number.value_or(ebmlVersion);
    if (id == kDocTypeReadVersion) docTypeVersion = number.value_or(docTypeVersion);
    if (id == kEbmlMaxIdLength) idLength = number.value_or(idLength);
    if (id == kEbmlMaxSizeLength) sizeLength = number.value_or(sizeLength);
    return true;
  });
  if (!walked) return false;
  if (reader_.docType != "webm" && reader_.docType != "matroska") {
    return fail(kNotThisFormat, "the EBML document type is '" + reader_.docType + "', not webm or matroska", 0);
  }
  if (ebmlVersion > 1 || docTypeVersion > 4) {
    return fail(kUnsupported, "the file needs a newer EBML or Matroska reader", 0);
  }
  if (idLength > 4 || sizeLength > 8) {
    return fail(kUnsupported, "the file uses element ids or sizes longer than this reader supports", 0);
  }
  position_ = header.end();
  return true;
}

bool MatroskaParser::findSegment() {
  for (Element element; position_ < total_; position_ = element.end()) {
    if (!readHeader(position_, total_, element)) return false;
    if (element.id == ebml::kSegment) {
      if (element.end() > total_) warn("the Segment extends past the end of the file");
      segmentEnd_ = element.unknownSize ? total_ : std::min(element.end(), total_);
      position_ = element.payloadOffset;
      return true;
    }
    if (element.unknownSize) return fail(kCorrupt, "an element of unknown size outside the Segment", position_);
    if (element.end() > total_) return fail(kTruncated, "the file ends before its Segment", position_);
  }
  return fail(kCorrupt, "the file has no Segment", 0);
}

bool MatroskaParser::parseSegment() {
  if (!findSegment()) return false;
  while (position_ < segmentEnd_ && !stopped_) {
    Element child;
    bool cutShort = false;
    if (!readHeader(position_, segmentEnd_, child, &cutShort)) {
      return cutShort && tracksSeen_ && warn("the file ends inside an element header");
    }
    if (!parseSegmentChild(child)) return false;
  }
  return tracksSeen_ || fail(kCorrupt, "the file has no Tracks element", 0);
}

bool MatroskaParser::parseSegmentChild(const Element& child) {
  position_ = child.end();
  if (child.id == ebml::kInfo || child.id == ebml::kTracks) {
    std::vector<std::uint8_t> bytes;
    if (!readPayload(child, segmentEnd_, bytes)) return false;
    return child.id == ebml::kInfo ? parseInfo(bytes, child.payloadOffset) : parseTracks(bytes, child.payloadOffset);
  }
  if (child.id == ebml::kCluster) {
    if (!tracksSeen_) return fail(kCorrupt, "a Cluster comes before the Tracks element", child.elementOffset);
    stopped_ = !options_.indexClusters;
    return stopped_ || scanCluster(child);
  }
  if (child.unknownSize) return fail(kCorrupt, "an element of unknown size inside the Segment", child.elementOffset);
  if (child.end() > segmentEnd_) warn("the file ends inside an element");
  return true;
}

bool MatroskaParser::parseInfo(Bytes info, std::uint64_t offset) {
  std::optional<double> ticks;
  const bool walked = ebml::WalkChildren(info, offset, error_, [&](std::uint32_t id, Bytes payload) {
    if (id == kTimecodeScale) {
      reader_.timecodeScale = ebml::Unsigned(payload).value_or(0);
      if (reader_.timecodeScale == 0) return fail(kCorrupt, "TimecodeScale is invalid", offset);
    }
    if (id == kDuration) {
      ticks = ebml::Float(payload);
      if (!ticks) return fail(kCorrupt, "Duration is invalid", offset);
    }
    return true;
  });
  const double nanoseconds = ticks.value_or(0) * static_cast<double>(reader_.timecodeScale);
  if (nanoseconds > 0 && nanoseconds < 9.2e18) reader_.segmentDuration = static_cast<std::int64_t>(nanoseconds);
  return walked;
}

bool MatroskaParser::parseTracks(Bytes element, std::uint64_t offset) {
  if (tracksSeen_) return true;
  auto& tracks = reader_.tracks;
  const bool walked = ebml::WalkChildren(element, offset, error_, [&](std::uint32_t id, Bytes payload) {
    if (id != kTrackEntry) return true;
    if (tracks.size() >= options_.maxTracks) {
      return fail(kLimitExceeded, "the file has more than " + std::to_string(options_.maxTracks) + " tracks", offset);
    }
    MatroskaTrack track;
    if (!ParseTrackEntry(payload, offset, options_.maxCodecPrivateBytes, track, error_)) return false;
    if (std::ranges::count(tracks, track.number, &MatroskaTrack::number) > 0) {
      return warn("track number " + std::to_string(track.number) + " is used twice; the later one is ignored");
    }
    tracks.push_back(std::move(track));
    return true;
  });
  if (!walked) return false;
  tracksSeen_ = true;
  reader_.packets.resize(tracks.size());
  return chooseVideoTrack();
}

}  // namespace zadaradud::media
