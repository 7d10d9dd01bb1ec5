#include <gtest/gtest.h>

#include "Media/Codecs/Av1SequenceColour.h"
#include "Media/Codecs/CodecConfig.h"
#include "Media/Codecs/NalUnits.h"
#include "Media/Codecs/ParameterSets.h"
#include "Media/IsoBmff/IsoBmffReader.h"
#include "Media/TestClips.h"

namespace zadaradud::media {
namespace {

using namespace testing;
using Record = std::vector<std::uint8_t>;

VideoStreamInfo InfoOf(const std::string& path) {
  return IsoBmffReader::Open(OpenFileByteSource(path, nullptr), nullptr)->info;
}

TEST(ParameterSets, TellTheRangeWhateverStandsBeforeIt) {
  const ClipFolder folder;
  const std::string x265 = " -c:v libx265 -preset ultrafast -x265-params log-level=none:pools=1";
  for (const std::string& encoder :
       {kH264 + "-profile:v baseline", kH264 + "-x264-params cqm=jvt:interlaced=1:overscan=show -vf setsar=7/5", x265,
        x265 + ":temporal-layers=1:scaling-list=default -vf setsar=7/5"}) {
    for (const bool full : {false, true}) {
      const VideoStreamInfo info = InfoOf(
          folder.Make("clip.mp4", TestPictures(0.2, "66x68") + encoder + " -color_range " + (full ? "pc" : "tv")));
      const std::vector<Bytes> sets = ParameterSetsOf(info.configType, info.config);
      ASSERT_GE(sets.size(), 2u);
      const bool hevc = info.configType == FourCC("hvcC");
      const auto states = hevc ? HevcSequenceStatesFullRange : AvcSequenceStatesFullRange;
      EXPECT_EQ(states(sets[hevc]), full) << encoder;
      EXPECT_FALSE(states(sets[hevc].first(8)));
    }
  }
}

TEST(Av1SequenceColour, IsWhatTheEncoderWasTold) {
  const VideoStreamInfo info =
      InfoOf(ClipFolder().Make("clip.mp4", TestPictures(0.1) + kAv1 +
                                               "-pix_fmt yuv420p10le -color_range pc -colorspace bt2020nc "
                                               "-vf setparams=color_primaries=bt2020:color_trc=smpte2084"));
  const Bytes units = Bytes(info.config).subspan(4);
  Av1SequenceColour colour;
  EXPECT_FALSE(ReadAv1SequenceColour(units.first(units.size() - 1), &colour));
  EXPECT_FALSE(ReadAv1SequenceColour(Record{0x12, 0x00}, &colour));
  ASSERT_TRUE(ReadAv1SequenceColour(units, &colour));
  EXPECT_EQ(std::tuple(colour.bitDepth, colour.fullRange, colour.primaries, colour.transfer, colour.matrix),
            std::tuple(10, true, 9, 16, 9));
}

TEST(Vp9FrameHeader, IsReadOrRefusedWithItsFault) {
  const std::pair<Record, const char*> faults[] = {
      {{}, "truncated: the VP9 frame header ends early"},
      {{0x80}, "truncated: the VP9 frame header ends early"},
      {{0x40}, "corrupt: bad VP9 frame marker"},
      {{0xB8}, "corrupt: reserved VP9 bit set"},
      {{0x82, 0x49, 0x83, 0x43}, "corrupt: bad VP9 sync code"},
      {{0x82, 0x49, 0x83, 0x42, 0xE0}, "corrupt: invalid VP9 colour configuration"},
      {{0x88}, "no error"}};
  Vp9FrameHeader header;
  for (const auto& [bytes, text] : faults) {
    Error error;
    ParseVp9UncompressedHeader(bytes, &header, &error);
    EXPECT_EQ(Describe(error), text);
  }
  EXPECT_TRUE(header.showExistingFrame);
  ASSERT_TRUE(
      ParseVp9UncompressedHeader(Record{0x82, 0x49, 0x83, 0x42, 0x50, 0x03, 0xF0, 0x01, 0xF0}, &header, nullptr));
  EXPECT_EQ(std::tuple(header.keyFrame, header.colourSpace, header.colourRange, header.width, header.height),
            std::tuple(true, 2, 1, 64u, 32u));
}

TEST(NalUnits, OnlyPicturesThatNothingRefersToAreDisposable) {
  const VideoStreamInfo avc{.configType = FourCC("avcC"), .config = {1, 66, 0, 0, 0xFC}};
  VideoStreamInfo hevc{.configType = FourCC("hvcC"), .config = Record(23)};
  hevc.config[21] = 2 << 3;  // two temporal layers, lengths of one byte
  const std::tuple<const VideoStreamInfo&, Record, bool> cases[] = {
      {avc, {1, 0x09, 1, 0x01}, true},  {avc, {1, 0x21}, false},       {avc, {1, 0x09}, false},
      {avc, {1, 0x01, 1, 0x07}, false}, {avc, {1, 0x01, 2, 1}, false}, {avc, {}, false},
      {hevc, {2, 0, 2}, true},          {hevc, {2, 0, 1}, false},      {hevc, {2, 2, 2}, false},
      {hevc, {2, 0, 10}, false},        {hevc, {2, 70, 2}, false},     {hevc, {1, 0}, false}};
  for (const auto& [info, sample, disposable] : cases) {
    EXPECT_EQ(IsDisposableSample(info, sample), disposable) << ::testing::PrintToString(sample);
  }
}

}  // namespace
}  // namespace zadaradud::media
