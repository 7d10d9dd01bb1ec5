#include "Media/IsoBmff/IsoBmffReader.h"

#include <gmock/gmock.h>

#include <map>

#include "Media/TestClips.h"

namespace zadaradud::media {
namespace {

using namespace testing;
using ::testing::ElementsAre;

std::string Words(std::initializer_list<std::int64_t> words) {
  std::string bytes;
  for (const std::int64_t word : words) bytes += BigEndianBytes(word, 4);
  return bytes;
}
std::string Box(const std::string& type, const std::string& payload = "") {
  return BigEndianBytes(payload.size() + 8, 4) + type + payload;
}
std::string Description(const std::string& codec, const std::string& boxes = "") {
  return Words({0, 1}) + Box(codec, std::string(24, 0) + Words({64 << 16 | 32}) + std::string(50, 0) + boxes);
}

using Tables = std::map<std::string, std::string>;  // payloads by type; an empty one leaves its box out

// Four samples of 10, 20, 30 and 40 bytes in two chunks, a second each at 100 ticks a second.
std::string Track(Tables tables, bool enabled = true) {
  tables.insert({{"stsd", Description("mp4v")},
                 {"stts", Words({0, 1, 4, 100})},
                 {"stsz", Words({0, 0, 4, 10, 20, 30, 40})},
                 {"stsc", Words({0, 1, 1, 2, 1})},
                 {"stco", Words({0, 2, 8, 50})}});
  std::string stbl;
  for (const auto& [type, payload] : tables) stbl += payload.empty() ? "" : Box(type, payload);
  return Box("trak", Box("tkhd", Words({enabled, 0, 0, 1 + enabled}) + std::string(68, 0)) +
                         (tables.contains("elst") ? Box("edts", Box("elst", tables["elst"])) : "") +
                         Box("mdia", Box("mdhd", Words({0, 0, 0, 100, -1})) + Box("hdlr", Words({0, 0}) + "vide") +
                                         Box("minf", Box("stbl", stbl))));
}
std::string Movie(const std::string& boxes) {
  return Box("mdat", std::string(112, 'x')) + Box("moov", Box("mvhd", Words({0, 0, 0, 1000})) + boxes);
}
std::string File(const Tables& tables = {}) { return Movie(Track(tables)); }

std::unique_ptr<IsoBmffReader> Opened(const std::string& file) {
  Error error;
  auto reader = IsoBmffReader::Open(SourceOf(file), &error);
  if (!reader) throw std::runtime_error(Describe(error));
  return reader;
}

std::string Refusal(const std::string& file, const IsoBmffLimits& limits = {}) {
  Error error;
  if (IsoBmffReader::Open(SourceOf(file), &error, limits)) return "opened";
  error.offset = 0;
  return Describe(error);
}

template <class Field>
std::vector<Field> Column(const Tables& tables, Field Sample::*field) {
  const auto reader = Opened(File(tables));
  std::vector<Field> values;
  for (const Sample& sample : reader->samples) values.push_back(sample.*field);
  return values;
}

TEST(IsoBmffReader, ReadsEveryFormOfItsTables) {
  EXPECT_THAT(Column({}, &Sample::offset), ElementsAre(8, 18, 50, 80));
  EXPECT_THAT(Column({{"stco", ""},
                      {"co64", Words({0, 3, 0, 8, 0, 1, 0, 20})},
                      {"stsc", Words({0, 3, 1, 1, 1, 2, 0, 2, 3, 9, 1})}},
                     &Sample::offset),
              ElementsAre(8, 20, 40, 70));
  EXPECT_THAT(Column({{"stsz", Words({0, 7, 3})}}, &Sample::size), ElementsAre(7, 7, 7));
  EXPECT_THAT(Column({{"stsz", ""}, {"stz2", Words({0, 4, 4}) + "\x12\x30"}}, &Sample::size), ElementsAre(1, 2, 3, 0));
  EXPECT_THAT(Column({{"ctts", Words({0, 2, 1, 0, 9, -100})}}, &Sample::pts), ElementsAre(0, 0, 100, 200));
  EXPECT_THAT(Column({{"stss", Words({0, 2, 1, 3})}}, &Sample::keyFrame), ElementsAre(true, false, true, false));
}

TEST(IsoBmffReader, AnEditListMovesTheTimesAndGivesTheDuration) {
  const Tables edited = {{"elst", Words({0, 2, 1000, -1, 0x10000, 2000, 50, 0x10000})}};
  EXPECT_THAT(Column(edited, &Sample::pts), ElementsAre(50, 150, 250, 350));
  EXPECT_EQ(Opened(File(edited))->info.duration, 300);
  EXPECT_EQ(Opened(File(edited))->editDuration, 300);
  EXPECT_EQ(Opened(File())->info.duration, 400);
  EXPECT_EQ(Opened(File())->editDuration, 0);
}

TEST(IsoBmffReader, WarnsOfWhatIsMissingAndKeepsTheRest) {
  const std::tuple<Tables, std::size_t, const char*> cases[] = {
      {{{"stco", Words({0, 1, 8})}}, 2, "the chunk tables place 2 of 4 samples"},
      {{{"stsz", Words({0, 0, 4, 1, 1, 1, 9999})}},
       3,
       "the file ends inside the sample data: 3 of 4 samples are present"},
      {{{"ctts", Words({0, 1, 1, 0})}}, 4, "ctts covers 1 of 4 samples"},
      {{{"elst", Words({0, 1, 5, -1, 0})}}, 4, "the edit list holds no media segment and was ignored"}};
  for (const auto& [tables, samples, warning] : cases) {
    const auto reader = Opened(File(tables));
    EXPECT_EQ(reader->samples.size(), samples);
    EXPECT_THAT(reader->warnings, ElementsAre(warning));
  }
}

TEST(IsoBmffReader, DescribesTheFirstEnabledVideoTrack) {
  const std::string boxes = Box("colr", "nclx" + Words({9 << 16 | 16}) + std::string("\0\x09\x80", 3)) +
                            Box("colr", "nclc" + Words({1 << 16 | 1, 1 << 16})) + Box("pasp", Words({8, 6})) +
                            Box("vpcC", Words({1 << 24, 0xA201, 0x01010000})) + Words({0});
  const VideoStreamInfo info =
      Opened(Movie(Track({}, false) + Track({{"stsd", Description("vp09", boxes)}})) + Words({999}) + "free")->info;
  EXPECT_EQ(std::tuple(info.trackId, info.width, info.height, info.bitDepth), std::tuple(2u, 64u, 32u, 10));
  EXPECT_EQ(info.colour, (ColourDescription{ColourDescription::kNclx, 9, 16, 9, true}));
  EXPECT_EQ(info.pixelAspect, (Rational{4, 3}));
}

TEST(IsoBmffReader, RefusesWithTheReason) {
  const std::pair<std::string, const char*> cases[] = {
      {Box("RIFF"), "not this format: the first box is 'RIFF', not an MP4 box"},
      {Box("free"), "corrupt: the file has no moov box"},
      {File().substr(0, 50), "truncated: the file ends before its moov box"},
      {File().substr(0, 200), "truncated: the moov box extends past the end of the file"},
      {File() + Box("moof"), "unsupported: fragmented MP4 not supported"},
      {Movie(Box("mvex")), "unsupported: fragmented MP4 not supported"},
      {Movie(Words({99}) + "trak"), "corrupt: trak box extends past its parent"},
      {Movie(Words({1}) + "trak" + Words({0, 15})), "corrupt: a box is smaller than its own header"},
      {Movie(""), "unsupported: the file has no video track"},
      {File({{"stsd", Description("encv")}}), "unsupported: encrypted video is not supported"},
      {File({{"stsd", Description("avc1", Box("hvcC"))}}), "corrupt: the avc1 sample entry has no avcC record"},
      {File({{"stsd", Description("hvc1", Box("hvcC"))}}), "corrupt: hvcC record is too short"},
      {File({{"stsz", Words({0, 0, 4, 1})}}), "corrupt: stsz entry count exceeds the box"},
      {File({{"stsz", Words({0, 1, 4000001})}}), "limit exceeded: the video track has 4000001 samples"},
      {File({{"stsc", Words({0, 1, 2, 2, 1})}}), "corrupt: stsc chunk numbers are not increasing from 1"},
      {File({{"stsc", Words({0, 2, 1, 2, 1, 2, 2, 2})}}),
       "unsupported: the video track changes its sample description"},
      {File({{"stco", ""}, {"co64", Words({0, 1, -1, -1})}}), "corrupt: a sample offset overflows"},
      {File({{"stco", Words({0, 1, 99999})}}), "truncated: the first sample lies beyond the end of the file"},
      {File({{"stts", Words({0, 1, 2, 100})}}), "corrupt: stts covers 2 of 4 samples"},
      {File({{"stts", Words({0, -1})}}), "corrupt: stts entry count exceeds the box"},
      {File({{"stss", Words({0, 2, 1, 1})}}), "corrupt: stss lists a sample number out of order or out of range"},
      {File({{"elst", Words({0, 1, 5, 0, 0x20000})}}),
       "unsupported: an edit list with a media rate other than 1 is not supported"},
      {File({{"elst", Words({0, 2, 5, 0, 0x10000, 5, 0, 0x10000})}}),
       "unsupported: an edit list with more than one media segment is not supported"}};
  for (const auto& [file, text] : cases) EXPECT_EQ(Refusal(file), text);
  EXPECT_EQ(Refusal(File(), {.maxMoovBytes = 9}), "limit exceeded: the moov box is larger than 9 bytes");
  EXPECT_EQ(Refusal(File(), {.maxTopLevelBoxes = 1}), "limit exceeded: too many top-level boxes");
  EXPECT_EQ(Refusal(Movie(Track({}) + Track({})), {.maxTracks = 1}), "limit exceeded: too many tracks");
}

}  // namespace
}  // namespace zadaradud::media
