// The state of one `MatroskaReader::Open`. Every step answers whether the opening may go on.
// Segment.cpp reads the headers, Clusters.cpp lists the frames, VideoTrack.cpp makes the table of samples.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "Media/Matroska/Ebml.h"
#include "Media/Matroska/Lacing.h"
#include "Media/Matroska/MatroskaReader.h"

namespace zadaradud::media {

class MatroskaParser {
 public:
  MatroskaParser(MatroskaReader& reader, Error* error)
      : reader_(reader), source_(*reader.source), options_(reader.options), error_(error) {}

  bool parseEbmlHeader();
  bool parseSegment();
  bool finish();

 private:
  struct Element {
    std::uint32_t id = 0;
    std::uint64_t elementOffset = 0, payloadOffset = 0, size = 0;
    bool unknownSize = false;

    std::uint64_t end() const { return payloadOffset + size; }
  };

  struct GroupInfo {
    std::int64_t blockDuration = -1;  // ticks
    bool hasReference = false;
    std::int64_t discardPadding = 0;
  };

  // `cutShort` is set when it is the end of the file that cuts the header.
  bool readHeader(std::uint64_t position, std::uint64_t end, Element& header, bool* cutShort = nullptr);
  bool readPayload(const Element& header, std::uint64_t end, std::vector<std::uint8_t>& bytes);
  bool spendMetadata(std::uint64_t bytes, std::uint64_t offset);
  bool findSegment();
  bool parseSegmentChild(const Element& child);
  bool parseInfo(Bytes info, std::uint64_t offset);
  bool parseTracks(Bytes tracks, std::uint64_t offset);

  bool scanCluster(const Element& cluster);
  bool scanClusterChild(const Element& child);
  bool scanBlockGroup(const Element& group);
  bool handleBlock(const Element& block, const GroupInfo* group);
  bool parseLacing(Lacing lacing, std::uint64_t dataOffset, const Element& block);
  bool appendFrames(std::size_t track, MatroskaPacket frame, std::uint64_t blockOffset);
  std::uint64_t readNumber(const Element& element) const;
  bool timeBudgetOk(std::uint64_t offset);
  // Fails before the video's first key frame; behind it, warns and stops the scan.
  bool scanProblem(const std::string& text, std::uint64_t offset, ErrorKind kind = ErrorKind::kCorrupt);

  bool chooseVideoTrack();
  bool validateVideoTrack();
  void readVp9KeyFrame();

  bool fail(ErrorKind kind, std::string text, std::uint64_t offset) {
    return Fail(error_, kind, std::move(text), offset);
  }
  bool warn(std::string text) {
    constexpr std::size_t kMostWarnings = 100;  // a file can earn one with every few bytes
    if (reader_.warnings.size() < kMostWarnings) reader_.warnings.push_back(std::move(text));
    return true;
  }

  MatroskaReader& reader_;
  const ByteSource& source_;
  const MatroskaOptions& options_;
  Error* const error_;
  const std::uint64_t total_ = source_.size();
  const std::chrono::steady_clock::time_point deadline_ =
      std::chrono::steady_clock::now() + std::chrono::milliseconds(options_.indexTimeBudgetMs);

  std::uint64_t position_ = 0;  // of the next element outside clusters
  std::uint64_t segmentEnd_ = 0, metadataSpent_ = 0, frameCount_ = 0;
  std::int64_t clusterTimecode_ = 0;
  bool tracksSeen_ = false, videoKeyFrameSeen_ = false, stopped_ = false, unknownTrackWarned_ = false;
  std::vector<std::uint8_t> laceBytes_;
  LaceTable lace_;  // of the block at hand
};

}  // namespace zadaradud::media
