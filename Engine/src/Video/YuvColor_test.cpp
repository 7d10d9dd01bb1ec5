#include "Video/YuvColor.h"

#include <gmock/gmock.h>

#include "Platform/Media/Attachments.h"
#include "Platform/Media/PixelBufferPool.h"
#include "Utils/Testing.h"

namespace zadaradud::video {
namespace {

using enum YuvMatrix;

VideoTextureFrame Frame(const char (&format)[5], std::uint32_t width, int primaries, int transfer, int matrix) {
  const auto buffer = ::media::PixelBufferPool().take(media::FourCC(format), width, 2);
  ::media::addColourAttachments(buffer->attachments, primaries, transfer, matrix);
  VideoTextureFrame frame;
  AdoptPixelBufferAsVideoFrame(buffer, frame, nullptr);
  return frame;
}

TEST(YuvColor, GuessesWhatAPictureDoesNotSay) {
  const testing::LogCapture log;
  constexpr auto kLimited = YuvRange::kLimited, kFull = YuvRange::kFull;
  const std::pair<VideoTextureFrame, YuvColorDescription> cases[] = {
      {Frame("420v", 1024, 2, 2, 2), {kBt601, kLimited, 8, true}},
      {Frame("420f", 1025, 2, 2, 2), {kBt709, kFull, 8, true}},
      {Frame("420v", 2000, 9, 16, 7), {kBt601, kLimited, 8, false}},
      {Frame("x420", 64, 2, 2, 1), {kBt709, kLimited, 10, false}},
      {Frame("x420", 64, 2, 2, 9), {kBt2020Ncl, kLimited, 10, false, YuvTransfer::kSdr, YuvPrimaries::kBt2020}},
      {Frame("xf20", 64, 2, 18, 2), {kBt2020Ncl, kFull, 10, true, YuvTransfer::kHlg, YuvPrimaries::kBt2020}},
      {Frame("x420", 64, 1, 16, 2), {kBt2020Ncl, kLimited, 10, true, YuvTransfer::kPq, YuvPrimaries::kBt709}}};
  for (const auto& [frame, description] : cases) {
    EXPECT_EQ(VideoFrameColorDescription(frame), description) << DescribeVideoFrame(frame);
  }
}

TEST(YuvColor, ReportsEachKindOfTenBitPictureOnce) {
  testing::LogCapture log;
  const YuvColorDescription hlg{kBt601, YuvRange::kFull, 10, false, YuvTransfer::kHlg, YuvPrimaries::kP3D65};
  ReportTenBitColor(hlg);
  ReportTenBitColor(hlg);
  EXPECT_THAT(log.Take(),
              ::testing::ElementsAre("0 10-bit HDR video texture: HLG BT.601, P3-D65 primaries, full range, "
                                     "tone mapped to SDR from 1000 nits (assumed)"));
}

TEST(YuvColor, TheGamutOfP3IsThePublishedOne) {
  const HdrConversionParams params = MakeHdrConversionParams({.primaries = YuvPrimaries::kP3D65, .peakNits = 20000});
  const float published[3][3] = {{1.224940, -0.224940, 0}, {-0.042057, 1.042057, 0}, {-0.019638, -0.078636, 1.098274}};
  for (int i = 0; i < 9; ++i) EXPECT_NEAR(params.gamutRows[i / 3][i % 3], published[i / 3][i % 3], 1e-6);
  EXPECT_EQ(params.peakNits, 10000);
}

TEST(VideoTextureFrame, DescribesItsPlanes) {
  const auto buffer = ::media::PixelBufferPool().take(::media::k420VideoRange, 2, 1);
  buffer->planes[0].bytes = {std::byte{10}, std::byte{21}};
  VideoTextureFrame frame;
  AdoptPixelBufferAsVideoFrame(buffer, frame, nullptr);
  EXPECT_EQ(DescribeVideoFrame(frame),
            "format 875704438 '420v' 2x1 planes 2 | plane 0 min 10 max 21 avg 15 | plane 1 min 0 max 0 avg 0");
}

}  // namespace
}  // namespace zadaradud::video
