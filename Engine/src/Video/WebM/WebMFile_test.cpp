#include "Video/WebM/WebMFile.h"

#include <gtest/gtest.h>

#include "Media/Matroska/TestMatroska.h"
#include "Video/WebM/WebMAudioReader.h"
#include "Video/WebM/WebMVideoReader.h"

namespace zadaradud::video {
namespace {

using namespace testing;
using namespace testing::matroska;

constexpr std::int64_t kMillisecond = 1'000'000, kSecond = 1000 * kMillisecond;

class WebM : public ::testing::Test {
 protected:
  std::shared_ptr<const ZVWebMFile> Made(const std::string& name, const std::string& how) {
    return ZVWebMFile::openAtPath(folder_.Make(name, how), &error_);
  }

  LogCapture log_;
  const ClipFolder folder_;
  ZVWebMError error_;
};

TEST_F(WebM, ThePosterOfATurnedClipIsTheFrameOfFfmpeg) {
  const auto plain = Made("plain.webm", TestPictures(0.4, "64x48") + kVp9 + "-g 5");
  std::string blocks;
  for (const auto reader = plain->makeVideoReader(); const auto sample = reader->copyNextSampleBuffer();) {
    blocks += Block(1, sample->presentationTime / kMillisecond, sample->dependsOnOthers ? 0 : 0x80,
                    {sample->bytes.begin(), sample->bytes.end()});
  }
  const auto turned = [&](const std::string& more) {
    const std::string picture = Number(0xB0, 64) + Number(0xBA, 48) + Element(0x7670, Real(0x7675, -90)) + more;
    return ZVWebMFile::openWithData(
        BytesOf(File(Element(0x1654AE6B, Track(1, 1, "V_VP9", Element(0xE0, picture))) + Cluster(blocks))), &error_);
  };

  const auto file = turned("");
  ASSERT_TRUE(file) << error_.description;
  EXPECT_EQ(file->preferredTransform(), (AffineTransform{0, 1, -1, 0, 48, 0}));
  EXPECT_EQ(file->layerTransform(), (AffineTransform{0, -1, 1, 0, 0, 0}));
  const auto poster = file->copyPosterImageAtTime(300 * kMillisecond);
  ASSERT_TRUE(poster);
  EXPECT_EQ(poster->size, (PictureSize{48, 64}));
  const std::string expected =
      Ffmpeg("-ss 0.2 -i " + (folder_.path() / "plain.webm").string() +
             " -frames:v 1 -vf transpose=clock,scale=flags=neighbor+accurate_rnd+full_chroma_int"
             " -f rawvideo -pix_fmt rgb24 -");
  ASSERT_EQ(poster->rgb.size(), expected.size());
  int largest = 0, clipped = 0;
  for (std::size_t i = 0; i < expected.size(); ++i) {
    largest = std::max(largest, std::abs(poster->rgb[i] - static_cast<std::uint8_t>(expected[i])));
    clipped += std::abs(poster->rgb[i] - static_cast<std::uint8_t>(expected[i])) > 1;
  }
  // Luma beyond black and white is cut before the colours are added, and by ffmpeg afterwards.
  EXPECT_LT(clipped, std::ssize(expected) / 100) << largest;

  const std::string wide = Number(0x54B2, 3) + Number(0x54B0, 2) + Number(0x54BA, 1);
  EXPECT_EQ(turned(wide)->copyPosterImageAtTime(0)->size, (PictureSize{48, 96}));
  const std::string vast = Number(0x54B0, 4'000'000'000) + Number(0x54BA, 4'000'000'000);
  EXPECT_EQ(turned(vast)->copyPosterImageAtTime(0)->size, (PictureSize{64, 48}));
}

TEST_F(WebM, TwoPassesGiveRisingTimesWithoutAGap) {
  const auto file = Made("clip.webm", TestPictures() + "-f lavfi -i sine=r=48000:d=1.2 -c:a libopus" + kVp9);
  ASSERT_TRUE(file) << error_.description;
  EXPECT_EQ(std::tuple(file->containerName, file->videoCodecName, file->audioCodecName, file->nominalFrameRate),
            std::tuple("WebM", "VP9", "Opus", 25.0));
  ASSERT_EQ(file->duration, kSecond);
  const auto pictures = file->makeVideoReader();
  const auto sound = file->makeAudioReader(&error_);
  ASSERT_TRUE(sound) << error_.description;

  std::int64_t pictureTime = file->firstPresentationTime, frames = 0;
  for (const std::int64_t offset : {0 * kSecond, kSecond}) {
    pictures->timeOffset = offset;
    EXPECT_EQ(pictures->seekToTime(ZVWebMVideoReader::kBeforeAll), file->firstPresentationTime);
    while (const auto sample = pictures->copyNextSampleBuffer()) {
      ASSERT_EQ(sample->presentationTime, pictureTime);
      pictureTime += sample->duration;
    }
    sound->rewind(offset, file->duration);
    while (const auto buffer = sound->copyNextSampleBuffer()) {
      ASSERT_EQ(buffer->presentationTime, sound->startTime() + frames * kSecond / 48000);
      frames += buffer->samples.size() / sound->format().channels;
    }
    EXPECT_TRUE(pictures->atEnd() && sound->atEnd() && !pictures->error() && !sound->error());
  }
  EXPECT_EQ(pictureTime - file->firstPresentationTime, 2 * kSecond);
  EXPECT_EQ(frames, 96000);
}

TEST_F(WebM, AFileThatShrinksFailsItsReaderUntilTheNextSeek) {
  const auto pictures = Made("clip.webm", TestPictures(1, "320x240") + kVp9 + "-lossless 1")->makeVideoReader();
  std::filesystem::resize_file(folder_.path() / "clip.webm", 1000);
  while (pictures->copyNextSampleBuffer()) continue;
  ASSERT_TRUE(pictures->error());
  EXPECT_EQ(pictures->error()->code, ZVWebMErrorCode::kCannotRead);
  EXPECT_FALSE(pictures->atEnd());
  pictures->seekToTime(0);
  EXPECT_FALSE(pictures->error());
}

TEST_F(WebM, ErrorsHaveACodeAndNameTheFormat) {
  using enum ZVWebMErrorCode;
  const std::tuple<std::string, ZVWebMErrorCode, const char*> cases[] = {
      {"/none.webm", kCannotRead, ""},
      {folder_.Write("text.webm", "no clip at all"), kNotThisFormat, ""},
      {folder_.Write("empty.webm", Header()), kOther, ""},
      {folder_.Write("vp8.webm", File(Element(0x1654AE6B, Track(1, 1, "V_VP8")))), kUnsupported, "VP8"},
      {folder_.Write("asp.mkv", File(Element(0x1654AE6B, Track(1, 1, "V_MPEG4/ISO/ASP")))), kUnsupported, "MPEG-4"},
      {folder_.Make("444.mkv", TestPictures(0.1) + kH264 + "-pix_fmt yuv444p"), kUnsupported, "H.264"}};
  for (const auto& [path, code, format] : cases) {
    EXPECT_FALSE(ZVWebMFile::openAtPath(path, &error_));
    EXPECT_EQ(std::pair(error_.code, error_.formatName), std::pair(code, std::string(format))) << error_.description;
  }
}

TEST_F(WebM, SaysWhyItsSoundIsNotPlayed) {
  for (const auto& [how, reason] : {std::pair{"-an", "the file has no audio"},
                                    {"-ac 6 -c:a libopus", "Opus audio with more than two channels is not played"},
                                    {"-ac 6 -c:a aac", "AAC audio with 6 channels is not played"},
                                    {"-c:a flac", "audio codec A_FLAC is not supported"}}) {
    const auto file = Made("clip.mkv", TestPictures(0.1) + "-f lavfi -i sine=d=0.1" + kH264 + how);
    ASSERT_TRUE(file);
    EXPECT_FALSE(file->hasPlayableAudio || file->makeAudioReader(&error_));
    EXPECT_EQ(error_.description, reason);
  }
}

}  // namespace
}  // namespace zadaradud::video
