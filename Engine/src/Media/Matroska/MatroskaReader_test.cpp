#include "Media/Matroska/MatroskaReader.h"

#include <gmock/gmock.h>

#include "Media/Matroska/TestMatroska.h"

namespace zadaradud::media {
namespace {

using namespace testing;
using namespace testing::matroska;
using namespace std::string_literals;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

std::string Picture(const std::string& more = "") { return Element(0xE0, Number(0xB0, 100) + Number(0xBA, 50) + more); }
std::string Video(const std::string& more = "") { return Track(1, 1, "V_AV1", Picture() + more); }
std::string Encodings(const std::string& encoding) { return Element(0x6D80, Element(0x6240, encoding)); }
std::string Tracks(const std::string& entries = Video() + Track(2, 2, "A_OPUS")) {
  return Element(0x1654AE6B, entries);
}

const std::string kKey = Block(1, 0, 0x80);

std::unique_ptr<MatroskaReader> Opened(const std::string& file) {
  Error error;
  auto reader = MatroskaReader::Open(SourceOf(file), &error);
  if (!reader) throw std::runtime_error(Describe(error));
  return reader;
}

std::string Refusal(const std::string& file, const MatroskaOptions& options = {}) {
  Error error;
  if (MatroskaReader::Open(SourceOf(file), &error, options)) return "opened";
  error.offset = 0;
  return Describe(error);
}

std::vector<std::string> Frames(const MatroskaReader& reader, std::size_t track) {
  std::vector<std::string> frames;
  std::vector<std::uint8_t> bytes;
  while (reader.readPacket(track, frames.size(), &bytes, nullptr)) frames.emplace_back(bytes.begin(), bytes.end());
  return frames;
}

TEST(MatroskaReader, UndoesTheThreeKindsOfLacing) {
  const std::string large(520, 'x');
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {Block(2, 0, 2, "\x02\xFF\xFF\x0A\x01"s + large + "a" + "bc"), {large, "a", "bc"}},
      {Block(2, 0, 4, "\x02"s + "abcdefghi"), {"abc", "def", "ghi"}},
      {Block(2, 0, 6, "\x03\x42\x08\x5D\xF9\xC0"s + large + "ab" + "cde"), {large, "ab", "cde", ""}},
      {Block(2, 0, 6, "\x00\x81"s + "abc"), {"abc"}}};
  for (const auto& [block, frames] : cases)
    EXPECT_EQ(Frames(*Opened(File(Tracks() + Cluster(kKey + block))), 1), frames);
}

TEST(MatroskaReader, GroupsGiveDurationsPaddingAndKeyFrames) {
  const auto reader = Opened(
      File(Tracks() + Cluster(Number(0xE7, 100) + Element(0xA0, Element(0xA1, BlockData(1, -1, 4, "\x01"s + "ab"))) +
                              Element(0xA0, Element(0xA1, BlockData(1, 5, 0x88, "c")) + Number(0xFB, 1)) +
                              Element(0xA0, Number(0x9B, 40) + Element(0x75A2, "\xFF\x38") +
                                                Element(0xA1, BlockData(2, 0, 4, "\x01"s + "ab"))))));
  const auto &video = reader->packets[0], &sound = reader->packets[1];
  ASSERT_EQ(video.size() + sound.size(), 5u);
  EXPECT_EQ(std::tuple(video[0].time, video[0].keyFrame, video[1].keyFrame, video[2].keyFrame, video[2].invisible),
            std::tuple(99'000'000, true, false, false, true));
  EXPECT_EQ(std::tuple(sound[1].time, sound[1].duration, sound[1].discardPadding, sound[1].keyFrame),
            std::tuple(120'000'000, 20'000'000, -200, true));
}

TEST(MatroskaReader, DerivesDecodeTimesAndDurations) {
  const auto reader =
      Opened(File(Tracks() + Unsized(0x1F43B675, kKey + Block(1, 40, 0)) +
                  Unsized(0x1F43B675, Block(1, 20, 0) + Block(1, 30, 0) + Block(9, 0, 0) + Block(9, 0, 0))));
  std::vector<std::int64_t> milliseconds;
  for (const Sample& sample : reader->samples) milliseconds.push_back(sample.dts / 1'000'000);
  EXPECT_THAT(milliseconds, ElementsAre(-10, 10, 20, 30));
  EXPECT_EQ(reader->info.duration, 50'000'000);
  EXPECT_EQ(reader->info.minFrameDuration, (Rational{1, 100}));
  EXPECT_EQ(reader->info.averageFrameDuration, (Rational{1, 75}));
  EXPECT_THAT(reader->warnings, ElementsAre(HasSubstr("a block names track 9")));
}

TEST(MatroskaReader, DescribesTheFirstEnabledVideoTrack) {
  const std::string picture = Picture(Number(0x54B0, 200) + Number(0x54BA, 50) + Element(0x7670, Real(0x7675, 90.004)) +
                                      Element(0x55B0, Number(0x55B1, 9) + Number(0x55B2, 10) + Number(0x55B9, 2)));
  const std::string stripping = Encodings(Element(0x5034, Number(0x4254, 3) + Element(0x4255, "pre")));
  const auto reader = Opened(File(Tracks(Video(Number(0xB9, 0)) + Video() + Track(3, 1, "V_AV1", picture + stripping)) +
                                  Cluster(Block(3, 0, 0x80))));
  const VideoStreamInfo& info = reader->info;
  EXPECT_EQ(std::tuple(info.trackId, info.displayWidth, info.bitDepth), std::tuple(3u, 200u, 10));
  EXPECT_EQ(info.pixelAspect, (Rational{2, 1}));
  EXPECT_EQ(info.colour, (ColourDescription{ColourDescription::kMatroska, 2, 2, 9, true}));
  EXPECT_EQ(ClassifyDisplayMatrix(info.displayMatrix), Orientation::kRotate270);
  EXPECT_THAT(Frames(*reader, reader->videoTrack), ElementsAre("predata"));
  EXPECT_THAT(reader->warnings, ElementsAre("track number 1 is used twice; the later one is ignored"));
}

TEST(MatroskaReader, RefusesWithTheReason) {
  const std::pair<std::string, const char*> cases[] = {
      {"abc", "not this format: too short to be a Matroska file"},
      {"\x89PNG\r\n\x1A\n", "not this format: the file does not start with an EBML header"},
      {Header(Element(0x4282, "mkv")), "not this format: the EBML document type is 'mkv', not webm or matroska"},
      {Header(Number(0x4285, 5)), "unsupported: the file needs a newer EBML or Matroska reader"},
      {Header(), "corrupt: the file has no Segment"},
      {Header() + Unsized(0xEC), "corrupt: an element of unknown size outside the Segment"},
      {File(Unsized(0xEC)), "corrupt: an element of unknown size inside the Segment"},
      {File(Cluster(kKey) + Tracks()), "corrupt: a Cluster comes before the Tracks element"},
      {File(Element(0x1549A966, Number(0x2AD7B1, 0))), "corrupt: TimecodeScale is invalid"},
      {File(Tracks(Video().substr(0, 20))), "corrupt: an element extends past its parent"},
      {File(Tracks(Track(2, 2, "A_OPUS"))), "unsupported: the file has no video track"},
      {File(Tracks(Track(1, 1, "V_VP8"))), "unsupported: video codec V_VP8 is not supported"},
      {File(Tracks(Track(1, 1, "A_OPUS"))), "unsupported: video track with codec A_OPUS is not supported"},
      {File(Tracks(Video(Encodings(Element(0x5035, ""))))), "unsupported: an encrypted track is not supported"},
      {File(Tracks(Video(Encodings(Element(0x5034, ""))))), "unsupported: a zlib-compressed track is not supported"},
      {File(Tracks(Track(1, 1, "V_MPEG4/ISO/AVC", Picture()))),
       "corrupt: the V_MPEG4/ISO/AVC track has no valid CodecPrivate record"},
      {File(Tracks()), "corrupt: the video track has no frames"},
      {File(Tracks() + Cluster(Block(1, 0, 0))), "corrupt: the video track has no key frame"},
      {File(Tracks() + Cluster(kKey + Element(0xAF, ""))), "unsupported: encrypted blocks are not supported"}};
  for (const auto& [file, text] : cases) EXPECT_EQ(Refusal(file), text);
}

TEST(MatroskaReader, KeepsToItsLimits) {
  const std::string file = File(Tracks() + Cluster(kKey + Block(2, 0, 4, "\x02"s + "abc")));
  EXPECT_EQ(Refusal(file, {.maxHeaderBytes = 50}), "limit exceeded: the file's headers are larger than 50 bytes");
  EXPECT_EQ(Refusal(file, {.maxTracks = 1}), "limit exceeded: the file has more than 1 tracks");
  EXPECT_EQ(Refusal(file, {.maxLacedFrames = 2}), "limit exceeded: a block holds 3 laced frames");
  EXPECT_EQ(Refusal(file, {.maxFrames = 3}), "limit exceeded: the file has more than 3 frames");
  EXPECT_EQ(Refusal(file, {.indexTimeBudgetMs = 0}),
            "limit exceeded: indexing the file took longer than the allowed 0 ms");
}

TEST(MatroskaReader, DamageRefusesBeforeTheFirstKeyFrameAndEndsTheFileBehindIt) {
  const std::pair<std::string, std::string> cases[] = {
      {Element(0xE7, "123456789"), "a Cluster Timecode is longer than 8 bytes"},
      {Number(0xE7, INT64_MAX) + Block(2, 0, 0), "a block timestamp overflows"},
      {"\x00"s, "an element inside a Cluster is invalid"},
      {Element(0xA0, Unsized(0xA1)), "an element inside a BlockGroup extends past it"},
      {Element(0xA3, "\x81"), "a block is too short to hold its header"},
      {Block(1, 0, 0, std::string(65537, 0)), "a frame of 65537 bytes is larger than the track allows"},
      {Block(2, 0, 4, "\x02"s + "abcd"), "fixed-size lacing does not divide the block evenly"},
      {Block(2, 0, 2, "\x01\xFF"), "a Xiph lace table is cut short"},
      {Block(2, 0, 6, "\x02\x81\x80"), "an EBML lace size is negative"},
      {Block(2, 0, 6, "\x01\x85"s + "abc"), "laced frame sizes exceed the block"}};
  for (const auto& [damage, text] : cases) {
    EXPECT_EQ(Refusal(File(Tracks() + Cluster(damage + kKey))), "corrupt: " + text);
    const auto reader = Opened(File(Tracks() + Cluster(kKey + damage + kKey) + Cluster(kKey)));
    EXPECT_EQ(reader->samples.size(), 1u) << text;
    EXPECT_THAT(reader->warnings, ElementsAre(::testing::StartsWith(text + " (at offset ")));
  }
}

TEST(MatroskaReader, KeepsFewWarningsOfAFileThatIsAllFaults) {
  std::string clusters = Cluster(kKey);
  for (int i = 0; i < 5000; ++i) clusters += Id(0x1F43B675) + BigEndianBytes(0x1FFFFF00, 4);  // each beyond the end
  const auto reader = Opened(File(Tracks() + clusters));
  EXPECT_EQ(reader->samples.size(), 1u);
  EXPECT_EQ(reader->warnings.size(), 100u);
}

TEST(MatroskaReader, AFileCutAnywhereKeepsTheWholeFramesBeforeTheCut) {
  const std::string first = File(Tracks() + Cluster(kKey)),
                    file = File(Tracks() + Cluster(kKey + kKey) + Cluster(kKey));
  for (std::size_t size = 0; size < file.size(); ++size) {
    const auto reader = MatroskaReader::Open(SourceOf(file.substr(0, size)), nullptr);
    const std::size_t whole = (size >= first.size()) + (size >= first.size() + kKey.size());
    EXPECT_EQ(reader ? Frames(*reader, 0).size() : 0, whole) << size;
  }
}

}  // namespace
}  // namespace zadaradud::media
