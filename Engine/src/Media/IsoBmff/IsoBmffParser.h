// The state of one `IsoBmffReader::Open`. Every step answers whether the opening may go on.
// Movie.cpp finds the tracks, SampleDescription.cpp the codec, SampleTable.cpp the samples.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "Media/IsoBmff/Box.h"
#include "Media/IsoBmff/IsoBmffReader.h"

namespace zadaradud::media {

class IsoBmffParser {
 public:
  IsoBmffParser(IsoBmffReader& reader, Error* error) : reader_(reader), source_(*reader.source), error_(error) {}

  bool scanTopLevel();
  bool parseMoov();
  bool selectAndBuild();

 private:
  struct Edit {
    std::int64_t duration = 0;   // in the movie's ticks
    std::int64_t mediaTime = 0;  // in the track's; -1 for a pause
    std::uint32_t rate = 0;      // 16.16
  };

  struct TrackData {
    std::uint32_t id = 0, handler = 0, timescale = 0;
    bool enabled = true;
    DisplayMatrix matrix = kIdentityDisplayMatrix;
    std::uint32_t width = 0, height = 0;  // 16.16
    std::int64_t duration = 0;            // in the movie's ticks
    std::int64_t mediaDuration = 0;       // in the track's; not positive when unknown
    std::optional<std::vector<Edit>> edits;
    bool hasTables = false;
    std::optional<Bytes> stsd, stts, ctts, stss, stsz, stz2, stsc, stco, co64;
  };

  struct TopLevelBox {
    std::uint32_t type = 0;
    std::uint64_t offset = 0, headerBytes = 0, size = 0;
  };

  bool readTopLevelHeader(std::uint64_t offset, TopLevelBox& box);
  bool parseTrak(const Box& trak, TrackData& track);
  bool parseTkhd(const Box& tkhd, TrackData& track);
  bool parseMdia(const Box& mdia, TrackData& track);
  bool parseStbl(const Box& stbl, TrackData& track);
  bool parseElst(const Box& elst, TrackData& track);

  bool parseStsd(Bytes stsd, std::uint32_t index);
  bool parseVisualSampleEntry(const Box& entry);
  bool checkCodecConfig();

  bool readSizes(const TrackData& track);
  bool assignOffsets(const TrackData& track, std::uint32_t& descriptionIndex);
  bool applyTimes(const TrackData& track);
  bool applySync(const TrackData& track, std::size_t statedCount);
  bool applyEdits(const TrackData& track);
  bool clipToFile();
  void finish(const TrackData& track);
  // The entries of a table that begins with a version, flags and their count.
  std::optional<ByteReader> entriesOf(Bytes table, std::size_t entryBytes, const std::string& name,
                                      const std::string& countFault);

  bool fail(ErrorKind kind, std::string text, std::uint64_t offset = 0) {
    return Fail(error_, kind, std::move(text), offset);
  }
  bool corrupt(std::string text, std::uint64_t offset = 0) {
    return fail(ErrorKind::kCorrupt, std::move(text), offset);
  }

  IsoBmffReader& reader_;
  const ByteSource& source_;
  Error* const error_;
  std::optional<TopLevelBox> moov_;
  std::vector<std::uint8_t> moovBytes_;  // unless the source shows them in place
  std::uint32_t movieTimescale_ = 0;
  std::vector<TrackData> tracks_;
};

}  // namespace zadaradud::media
