#include <algorithm>

#include "Media/IsoBmff/IsoBmffParser.h"

namespace zadaradud::media {
namespace {

using enum ErrorKind;

constexpr const char* kFragmented = "fragmented MP4 not supported";

// The headers of a movie and its tracks begin with a version, which decides the width of times, with flags, and with
// two dates.
struct DatedBox : ByteReader {
  explicit DatedBox(const Box& box) : ByteReader(box.payload), timeBytes(u8() == 1 ? 8 : 4), flags(number(3)) {
    skip(2 * timeBytes);
  }

  const std::size_t timeBytes;
  const std::uint64_t flags;
};

}  // namespace

bool IsoBmffParser::readTopLevelHeader(std::uint64_t offset, TopLevelBox& box) {
  std::uint8_t bytes[8];
  if (!ReadExact(source_, offset, bytes, sizeof bytes)) return fail(kReadFailed, "reading a box header failed", offset);
  ByteReader header(bytes);
  box = {.offset = offset, .headerBytes = 8, .size = header.u32()};
  box.type = header.u32();
  if (offset == 0 && !MayBeginAFile(box.type)) {
    return fail(kNotThisFormat, "the first box is '" + FourCCString(box.type) + "', not an MP4 box");
  }
  if (box.size == 0) {
    box.size = source_.size() - offset;
  } else if (box.size == 1) {
    if (!ReadExact(source_, offset + 8, bytes, sizeof bytes)) {
      return fail(kTruncated, "a 64-bit box size is cut short", offset);
    }
    box.size = BigEndian(bytes);
    box.headerBytes = 16;
  }
  return box.size >= box.headerBytes || corrupt("a box is smaller than its own header", offset);
}

bool IsoBmffParser::scanTopLevel() {
  const std::uint64_t total = source_.size();
  if (total < 8) return fail(kNotThisFormat, "too short to be an MP4 file");
  TopLevelBox box;
  for (std::uint64_t offset = 0, count = 1; total - offset >= 8; offset += box.size, ++count) {
    if (count > reader_.limits.maxTopLevelBoxes) return fail(kLimitExceeded, "too many top-level boxes", offset);
    if (!readTopLevelHeader(offset, box)) return false;
    if (box.type == FourCC("moof") || box.type == FourCC("styp")) return fail(kUnsupported, kFragmented, offset);

    const bool whole = box.size <= total - offset;
    const std::uint64_t payloadBytes = box.size - box.headerBytes;
    if (box.type == FourCC("moov") && !moov_) {
      if (!whole) return fail(kTruncated, "the moov box extends past the end of the file", offset);
      if (payloadBytes > reader_.limits.maxMoovBytes) {
        return fail(kLimitExceeded,
                    "the moov box is larger than " + std::to_string(reader_.limits.maxMoovBytes) + " bytes", offset);
      }
      moov_ = box;
    }
    if (!whole) return moov_ || fail(kTruncated, "the file ends before its moov box");

    std::uint8_t brand[4];
    if (box.type == FourCC("ftyp") && payloadBytes >= sizeof brand && reader_.majorBrand == 0 &&
        ReadExact(source_, offset + box.headerBytes, brand, sizeof brand)) {
      reader_.majorBrand = BigEndian(brand);
    }
  }
  return moov_ || corrupt("the file has no moov box");
}

bool IsoBmffParser::parseMoov() {
  const std::uint64_t offset = moov_->offset + moov_->headerBytes, size = moov_->size - moov_->headerBytes;
  const std::uint8_t* const inPlace = source_.view(offset, size);
  if (!inPlace && !ReadVector(source_, offset, size, reader_.limits.maxMoovBytes, &moovBytes_, error_)) return false;
  const Box moov{.payloadOffset = offset, .payload = {inPlace ? inPlace : moovBytes_.data(), size}};

  return WalkBoxes(moov, error_, [&](const Box& box) {
    if (box.type == FourCC("mvhd")) {
      DatedBox mvhd(box);
      movieTimescale_ = mvhd.u32();
      return mvhd.ok || corrupt("mvhd is cut short", box.offset);
    }
    if (box.type == FourCC("trak")) {
      if (tracks_.size() >= reader_.limits.maxTracks) return fail(kLimitExceeded, "too many tracks", box.offset);
      return parseTrak(box, tracks_.emplace_back());
    }
    return box.type != FourCC("mvex") || fail(kUnsupported, kFragmented, box.offset);
  });
}

bool IsoBmffParser::parseTrak(const Box& trak, TrackData& track) {
  return WalkBoxes(trak, error_, [&](const Box& box) {
    if (box.type == FourCC("tkhd")) return parseTkhd(box, track);
    if (box.type == FourCC("mdia")) return parseMdia(box, track);
    if (box.type != FourCC("edts")) return true;
    return WalkBoxes(box, error_, [&](const Box& child) {
      return child.type != FourCC("elst") || track.edits || parseElst(child, track);
    });
  });
}

bool IsoBmffParser::parseTkhd(const Box& box, TrackData& track) {
  DatedBox tkhd(box);
  track.enabled = tkhd.flags & 1;
  track.id = tkhd.u32();
  tkhd.skip(4);
  track.duration = static_cast<std::int64_t>(tkhd.number(tkhd.timeBytes));
  tkhd.skip(16);
  for (std::int32_t& entry : track.matrix) entry = static_cast<std::int32_t>(tkhd.u32());
  track.width = tkhd.u32();
  track.height = tkhd.u32();
  return tkhd.ok || corrupt("tkhd is cut short", box.offset);
}

bool IsoBmffParser::parseMdia(const Box& mdia, TrackData& track) {
  return WalkBoxes(mdia, error_, [&](const Box& box) {
    if (box.type == FourCC("hdlr")) {
      ByteReader hdlr(box.payload);
      hdlr.skip(8);
      track.handler = hdlr.u32();
      return hdlr.ok || corrupt("hdlr is cut short", box.offset);
    }
    if (box.type == FourCC("mdhd")) {
      DatedBox mdhd(box);
      track.timescale = mdhd.u32();
      const std::uint64_t duration = mdhd.number(mdhd.timeBytes);
      track.mediaDuration = mdhd.timeBytes == 4 && duration == UINT32_MAX ? 0 : static_cast<std::int64_t>(duration);
      return mdhd.ok || corrupt("mdhd is cut short", box.offset);
    }
    if (box.type != FourCC("minf")) return true;
    return WalkBoxes(box, error_, [&](const Box& child) {
      return child.type != FourCC("stbl") || track.hasTables || parseStbl(child, track);
    });
  });
}

bool IsoBmffParser::parseStbl(const Box& stbl, TrackData& track) {
  track.hasTables = true;
  const std::pair<std::uint32_t, std::optional<Bytes>*> tables[] = {
      {FourCC("stsd"), &track.stsd}, {FourCC("stts"), &track.stts}, {FourCC("ctts"), &track.ctts},
      {FourCC("stss"), &track.stss}, {FourCC("stsz"), &track.stsz}, {FourCC("stz2"), &track.stz2},
      {FourCC("stsc"), &track.stsc}, {FourCC("stco"), &track.stco}, {FourCC("co64"), &track.co64}};
  return WalkBoxes(stbl, error_, [&](const Box& box) {
    for (const auto& [type, table] : tables) {
      if (type == box.type && !*table) *table = box.payload;
    }
    return true;
  });
}

bool IsoBmffParser::parseElst(const Box& box, TrackData& track) {
  ByteReader elst(box.payload);
  const bool wide = elst.u8() == 1;
  elst.skip(3);
  const std::uint32_t count = elst.u32();
  if (!elst.ok) return corrupt("elst is cut short", box.offset);
  if (count > elst.remaining() / (wide ? 20 : 12)) return corrupt("elst entry count exceeds the box", box.offset);
  if (count > reader_.limits.maxEditEntries) return fail(kLimitExceeded, "too many edit-list entries", box.offset);
  for (Edit& edit : track.edits.emplace(count)) {
    edit.duration = static_cast<std::int64_t>(elst.number(wide ? 8 : 4));
    edit.mediaTime = wide ? static_cast<std::int64_t>(elst.u64()) : static_cast<std::int32_t>(elst.u32());
    edit.rate = elst.u32();
    if (edit.duration < 0) return corrupt("elst duration out of range", box.offset);
  }
  return true;
}

bool IsoBmffParser::selectAndBuild() {
  const auto merit = [](const TrackData& track) { return track.handler == FourCC("vide") ? 1 + track.enabled : 0; };
  const auto best = std::ranges::max_element(tracks_, {}, merit);
  if (best == tracks_.end() || merit(*best) == 0) return fail(kUnsupported, "the file has no video track");
  const TrackData& track = *best;
  if (!track.stsd || !track.stts || !track.stsc || !(track.stsz || track.stz2) || !(track.stco || track.co64)) {
    return corrupt("the video track lacks a sample table box (stsd, stts, stsc, stsz and stco are required)");
  }
  if (track.timescale == 0) return corrupt("the video track has no media timescale");
  reader_.info.timescale = track.timescale;
  reader_.info.trackId = track.id;

  if (!readSizes(track)) return false;
  const std::size_t statedCount = reader_.samples.size();
  std::uint32_t descriptionIndex = 1;
  if (!assignOffsets(track, descriptionIndex) || !parseStsd(*track.stsd, descriptionIndex) || !applyTimes(track) ||
      !applySync(track, statedCount) || !applyEdits(track) || !clipToFile()) {
    return false;
  }
  finish(track);
  return true;
}

}  // namespace zadaradud::media
