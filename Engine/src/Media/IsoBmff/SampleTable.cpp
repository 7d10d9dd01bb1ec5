#include <algorithm>

#include "Media/IsoBmff/IsoBmffParser.h"

namespace zadaradud::media {
namespace {

using enum ErrorKind;

// Thousands of such times can be added without overflow.
constexpr std::int64_t kLatestEditTime = std::int64_t{1} << 50;
constexpr std::uint32_t kNormalRate = 0x10000;

std::string SoManyOf(std::size_t some, std::size_t all) {
  return std::to_string(some) + " of " + std::to_string(all) + " samples";
}

// Hands the samples in turn the values of a table of runs {count, value}. Answers how many got one.
template <class Apply>
std::size_t ApplyRuns(ByteReader runs, std::vector<Sample>& samples, Apply apply) {
  std::size_t covered = 0;
  while (runs.remaining() > 0) {
    const std::size_t end = std::min(samples.size(), covered + runs.u32());
    for (const std::uint32_t value = runs.u32(); covered < end; ++covered) apply(samples[covered], value);
  }
  return covered;
}

struct ChunkRun {
  std::uint32_t firstChunk, samplesPerChunk, descriptionIndex;
};

}  // namespace

std::optional<ByteReader> IsoBmffParser::entriesOf(Bytes table, std::size_t entryBytes, const std::string& name,
                                                   const std::string& countFault) {
  ByteReader reader(table);
  reader.skip(4);
  const bool hasVersion = reader.ok;
  const Bytes entries = reader.take(reader.u32() * entryBytes);
  if (reader.ok) return ByteReader(entries);
  corrupt(hasVersion ? countFault : name + " is cut short");
  return std::nullopt;
}

bool IsoBmffParser::readSizes(const TrackData& track) {
  const std::string name = track.stsz ? "stsz" : "stz2";
  ByteReader table(track.stsz ? *track.stsz : *track.stz2);
  table.skip(4);
  const std::uint32_t field = table.u32(), count = table.u32();
  if (!table.ok) return corrupt(name + " is cut short");
  const std::uint32_t commonSize = track.stsz ? field : 0;
  const std::uint64_t bits = !track.stsz ? field & 0xFF : commonSize ? 0 : 32;
  if (!track.stsz && bits != 4 && bits != 8 && bits != 16) return corrupt("stz2 field size must be 4, 8 or 16");
  if (count == 0) return corrupt("the video track has no samples");
  if (count > reader_.limits.maxSamples) {
    return fail(kLimitExceeded, "the video track has " + std::to_string(count) + " samples");
  }
  if (table.remaining() < (bits * count + 7) / 8) return corrupt(name + " entry count exceeds the box");

  reader_.samples.resize(count);
  const Bytes nibbles = table.rest();
  for (std::size_t i = 0; i < count; ++i) {
    reader_.samples[i].size = bits == 4 ? nibbles[i / 2] >> (i % 2 ? 0 : 4) & 15 : commonSize + table.number(bits / 8);
  }
  return true;
}

bool IsoBmffParser::assignOffsets(const TrackData& track, std::uint32_t& descriptionIndex) {
  const std::string countFault = "stsc entry count does not match the box";
  auto stsc = entriesOf(*track.stsc, 12, "stsc", countFault);
  if (!stsc) return false;
  if (stsc->size == 0) return corrupt(countFault);
  std::vector<ChunkRun> runs;
  while (stsc->remaining() > 0) {
    const ChunkRun run{stsc->u32(), stsc->u32(), stsc->u32()};
    if (runs.empty() ? run.firstChunk != 1 : run.firstChunk <= runs.back().firstChunk) {
      return corrupt("stsc chunk numbers are not increasing from 1");
    }
    if (run.descriptionIndex == 0) return corrupt("stsc names sample description 0");
    runs.push_back(run);
  }
  const std::size_t offsetBytes = track.stco ? 4 : 8;
  auto offsets = entriesOf(track.stco ? *track.stco : *track.co64, offsetBytes, "the chunk offset table",
                           "the chunk offset count exceeds the box");
  if (!offsets) return false;

  auto& samples = reader_.samples;
  std::size_t placed = 0;
  bool descriptionChanges = false;
  auto run = runs.begin();
  for (std::uint32_t chunk = 1; offsets->remaining() > 0 && placed < samples.size(); ++chunk) {
    if (run + 1 != runs.end() && run[1].firstChunk == chunk) ++run;
    std::uint64_t offset = offsets->number(offsetBytes);
    if (run->samplesPerChunk == 0) continue;
    descriptionChanges |= placed > 0 && run->descriptionIndex != descriptionIndex;
    descriptionIndex = run->descriptionIndex;
    for (const std::size_t end = std::min(samples.size(), placed + run->samplesPerChunk); placed < end; ++placed) {
      samples[placed].offset = offset;
      if (__builtin_add_overflow(offset, samples[placed].size, &offset)) return corrupt("a sample offset overflows");
    }
  }
  if (placed == 0) return corrupt("the chunk tables place no samples");
  if (placed < samples.size()) reader_.warnings.push_back("the chunk tables place " + SoManyOf(placed, samples.size()));
  samples.resize(placed);
  return !descriptionChanges || fail(kUnsupported, "the video track changes its sample description");
}

bool IsoBmffParser::applyTimes(const TrackData& track) {
  auto& samples = reader_.samples;
  const auto stts = entriesOf(*track.stts, 8, "stts", "stts entry count exceeds the box");
  if (!stts) return false;
  std::int64_t clock = 0;
  const std::size_t timed = ApplyRuns(*stts, samples, [&](Sample& sample, std::uint32_t step) {
    sample.dts = sample.pts = clock;
    sample.duration = step;
    clock += step;
  });
  if (timed < samples.size()) return corrupt("stts covers " + SoManyOf(timed, samples.size()));
  if (!track.ctts) return true;

  const auto ctts = entriesOf(*track.ctts, 8, "ctts", "ctts entry count exceeds the box");
  if (!ctts) return false;
  const std::size_t moved = ApplyRuns(
      *ctts, samples, [](Sample& sample, std::uint32_t delay) { sample.pts += static_cast<std::int32_t>(delay); });
  if (moved < samples.size()) reader_.warnings.push_back("ctts covers " + SoManyOf(moved, samples.size()));
  return true;
}

bool IsoBmffParser::applySync(const TrackData& track, std::size_t statedCount) {
  auto& samples = reader_.samples;
  if (!track.stss) {
    for (Sample& sample : samples) sample.keyFrame = true;
    return true;
  }
  auto stss = entriesOf(*track.stss, 4, "stss", "stss entry count exceeds the box");
  if (!stss) return false;
  if (stss->size == 0) return corrupt("the video track has no sync samples");
  for (std::uint32_t previous = 0; stss->remaining() > 0;) {
    const std::uint32_t number = stss->u32();
    if (number <= previous || number > statedCount) {
      return corrupt("stss lists a sample number out of order or out of range");
    }
    if (number <= samples.size()) samples[number - 1].keyFrame = true;
    previous = number;
  }
  return true;
}

bool IsoBmffParser::applyEdits(const TrackData& track) {
  if (!track.edits || track.edits->empty()) return true;
  if (movieTimescale_ == 0) return corrupt("the file has an edit list but no movie timescale");
  std::int64_t delay = 0;
  std::optional<std::int64_t> start;
  for (const Edit& edit : *track.edits) {
    std::int64_t duration = 0;
    if (!RescaleRound(edit.duration, track.timescale, movieTimescale_, &duration) || duration > kLatestEditTime) {
      return corrupt("an edit-list duration is out of range");
    }
    if (edit.mediaTime == -1) {
      if (!start) delay += duration;
      continue;
    }
    if (edit.mediaTime < 0 || edit.mediaTime > kLatestEditTime) {
      return corrupt("an edit-list media time is out of range");
    }
    if (start) return fail(kUnsupported, "an edit list with more than one media segment is not supported");
    if (edit.rate != kNormalRate) {
      return fail(kUnsupported, "an edit list with a media rate other than 1 is not supported");
    }
    start = edit.mediaTime;
    reader_.editDuration = duration > 0 ? delay + duration : 0;
  }
  if (!start) {
    reader_.warnings.push_back("the edit list holds no media segment and was ignored");
    return true;
  }
  for (Sample& sample : reader_.samples) {
    sample.dts += delay - *start;
    sample.pts += delay - *start;
  }
  return true;
}

bool IsoBmffParser::clipToFile() {
  auto& samples = reader_.samples;
  const auto beyond = [total = source_.size()](const Sample& sample) { return sample.offset + sample.size > total; };
  const std::size_t kept = std::ranges::find_if(samples, beyond) - samples.begin();
  if (kept == 0) return fail(kTruncated, "the first sample lies beyond the end of the file");
  if (kept < samples.size()) {
    reader_.warnings.push_back("the file ends inside the sample data: " + SoManyOf(kept, samples.size()) +
                               " are present");
  }
  samples.resize(kept);
  return true;
}

void IsoBmffParser::finish(const TrackData& track) {
  VideoStreamInfo& info = reader_.info;
  const auto wholePixels = [](std::uint64_t fixed) { return static_cast<std::uint32_t>((fixed + 32768) >> 16); };
  info.displayMatrix = track.matrix;
  info.displayWidth = wholePixels(track.width);
  info.displayHeight = wholePixels(track.height);

  std::int64_t shortest = INT64_MAX, sum = 0;
  info.endTime = INT64_MIN;
  for (const Sample& sample : reader_.samples) {
    info.endTime = std::max(info.endTime, sample.pts + sample.duration);
    if (sample.duration > 0) shortest = std::min(shortest, sample.duration);
    sum += sample.duration;
  }
  if (sum > 0) {
    info.minFrameDuration = MakeRational(shortest, info.timescale);
    info.averageFrameDuration = MakeRational(sum, std::ssize(reader_.samples) * info.timescale);
  }

  std::int64_t headerDuration = 0;
  RescaleRound(track.duration, info.timescale, movieTimescale_, &headerDuration);
  for (const std::int64_t stated : {reader_.editDuration, track.mediaDuration, headerDuration, info.endTime}) {
    if (info.duration == 0 && stated > 0) info.duration = stated;
  }
  reader_.keyframes.build(reader_.samples);
}

}  // namespace zadaradud::media
