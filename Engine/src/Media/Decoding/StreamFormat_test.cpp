#include "Media/Decoding/StreamFormat.h"

#include <gmock/gmock.h>

#include "Media/Codecs/CodecConfig.h"
#include "Media/IsoBmff/IsoBmffReader.h"
#include "Media/TestClips.h"

namespace zadaradud::media {
namespace {

using namespace testing;

// The pixel format, or the refusal.
std::string Outcome(const VideoStreamInfo& info, Bytes keyFrame = {}, const Vp9FrameHeader* vp9 = nullptr) {
  StreamFormat format;
  std::string error;
  return MakeStreamFormat(info, vp9, keyFrame, &format, &error) ? FourCCString(format.pixelFormat) : error;
}

VideoStreamInfo Stream(const char (&codec)[5], std::uint32_t width = 64, std::uint32_t height = 64) {
  return {.codec = FourCC(codec), .width = width, .height = height};
}

TEST(StreamFormat, RefusesWhatCannotBePlayed) {
  EXPECT_EQ(Outcome(Stream("avc1", 65536, 1)), "the video has no usable picture size");
  EXPECT_EQ(Outcome(Stream("avc1", 8192, 4353)),
            "format not supported: video of 8192x4353 pixels, more than 8192x4352");
  EXPECT_EQ(Outcome(Stream("avc1", 8192, 4352)), "the H.264 stream has no usable avcC record");
  EXPECT_EQ(Outcome(Stream("vp08")), "format not supported: VP8 video");
  EXPECT_EQ(Outcome(Stream("mp4\1")), "format not supported: video codec 'mp4?'");
  EXPECT_EQ(Outcome(Stream("vp09")), "the VP9 stream's profile and colour could not be read from its first key frame");
}

TEST(StreamFormat, TakesTheColourOfVp9FromItsKeyFrameUnlessTheContainerSpeaks) {
  const Vp9FrameHeader header{
      .profile = 2, .colourConfigRead = true, .bitDepth = 10, .colourSpace = 5, .colourRange = 1};
  VideoStreamInfo info = Stream("vp09");
  StreamFormat format;
  ASSERT_TRUE(MakeStreamFormat(info, &header, {}, &format, nullptr));
  EXPECT_EQ(FourCCString(format.pixelFormat), "xf20");
  EXPECT_THAT(format.description->record, ::testing::ElementsAre(1, 0, 0, 0, 2, 41, 0xA3, 9, 14, 9, 0, 0));
  EXPECT_EQ(::media::attachedText(format.description->attachments, ::media::kYCbCrMatrixKey), ::media::kItu2020);
  info.colour.source = ColourDescription::kMatroska;
  EXPECT_EQ(Outcome(info, {}, &header), "x420");
}

TEST(StreamFormat, TakesParameterSetsFromTheKeyFrameWhereTheRecordHasNone) {
  for (const auto& [encoder, fixedBytes, codec] : {std::tuple{kH264, 5, "H.264"}, {kHevc, 22, "HEVC"}}) {
    const ClipFolder folder;
    const std::string path = folder.Make("clip.mp4", TestPictures(0.1) + encoder + "-color_range pc");
    VideoStreamInfo info = IsoBmffReader::Open(OpenFileByteSource(path, nullptr), nullptr)->info;
    info.colour = {};
    EXPECT_EQ(Outcome(info), "420f");

    std::string keyFrame;
    for (const Bytes set : ParameterSetsOf(info.configType, info.config)) {
      keyFrame += BigEndianBytes(set.size(), 4) + std::string(set.begin(), set.end());
    }
    info.config.resize(fixedBytes);
    info.config.resize(fixedBytes + 2);
    EXPECT_EQ(Outcome(info, BytesOf(keyFrame)), "420f");
    EXPECT_EQ(Outcome(info),
              "the " + std::string(codec) + " stream carries no parameter sets, in its record or its first key frame");
  }
}

}  // namespace
}  // namespace zadaradud::media
