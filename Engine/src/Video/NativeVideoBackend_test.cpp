#include "Video/NativeVideoBackend.h"

#include <gmock/gmock.h>

#include <random>

#include "Media/TestClips.h"
#include "Scene/Image.h"
#include "Video/YuvColor.h"

// The codecs' own threads hand memory over by atomics, which the thread sanitizer cannot see in a library that was
// built without it.
extern "C" const char* __tsan_default_suppressions() {
  return "called_from_lib:libavutil.so\ncalled_from_lib:libavcodec.so\ncalled_from_lib:libdav1d.so\n";
}

namespace zadaradud::video {
namespace {

using namespace testing;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

class Backend : public ::testing::Test {
 protected:
  template <class Clip>
  bool Open(Clip clip) {
    backend_.emplace(std::move(clip));
    return backend_->open(&error_);
  }

  // Without a picture after a failure.
  VideoTextureFrame Next() {
    VideoTextureFrame frame;
    if (backend_->decodeNext(position_, &error_) == VideoDecodeResult::kFrameDecoded)
      backend_->takeFrame(frame, &error_);
    return frame;
  }

  // Of a clip of numbered pictures; those of the second pass count from 100.
  std::vector<int> NextNumbers(int count) {
    std::vector<int> numbers;
    while (count--) {
      const VideoTextureFrame frame = Next();
      if (!frame.hasPicture()) break;
      numbers.push_back((static_cast<int>(frame.pixelBuffer->planes[0].bytes[0]) - 14) / 4 + 100 * position_.loop);
    }
    return numbers;
  }

  std::string BytesOfPass(std::uint64_t loop, VideoTextureFrame& frame) {
    std::string bytes;
    for (; frame.hasPicture() && position_.loop == loop; frame = Next()) {
      for (const auto& plane : frame.pixelBuffer->planes) {
        bytes.append(reinterpret_cast<const char*>(plane.bytes.data()), plane.bytes.size());
      }
    }
    return bytes;
  }

  LogCapture log_;
  const ClipFolder folder_;
  std::optional<NativeVideoBackend> backend_;
  VideoFrameBackend::DecodedPosition position_;
  std::string error_;
};

struct Encoded {
  std::string name, encoder, pixels, rawPixels, size = "64x64";
};
void PrintTo(const Encoded& clip, std::ostream* out) { *out << clip.name; }

class Pictures : public Backend, public ::testing::WithParamInterface<Encoded> {};

TEST_P(Pictures, AreThoseOfFfmpegInEveryPass) {
  const auto& [name, encoder, pixels, rawPixels, size] = GetParam();
  const std::string path = folder_.Make(name, TestPictures(0.4) + "-s " + size + encoder + "-pix_fmt " + pixels);
  std::string expected =
      Ffmpeg("-i " + path + " -vf scale=in_range=tv:out_range=tv -f rawvideo -pix_fmt " + rawPixels + " -");
  if (rawPixels == "gray")  // ours have neutral colours with it
    for (std::size_t end = 64 * 64; end <= expected.size(); end += 64 * 96) expected.insert(end, 64 * 32, '\x80');
  ASSERT_TRUE(Open(path)) << error_;
  VideoTextureFrame frame = Next();
  EXPECT_TRUE(BytesOfPass(0, frame) == expected) << error_;
  EXPECT_TRUE(BytesOfPass(1, frame) == expected) << error_;
}

INSTANTIATE_TEST_SUITE_P(
    Of, Pictures,
    ::testing::Values(Encoded{"h264.mp4", kH264, "yuv420p", "nv12"},
                      Encoded{"h264.mkv", kH264, "yuv420p10le", "p010le"},
                      Encoded{"hevc.mkv", kHevc, "yuv420p", "nv12"},
                      Encoded{"hevc.mov", kHevc, "yuv420p10le", "p010le"}, Encoded{"vp9.webm", kVp9, "yuv420p", "nv12"},
                      Encoded{"vp9.mp4", kVp9, "yuv420p10le", "p010le"}, Encoded{"av1.mp4", kAv1, "yuv420p", "nv12"},
                      Encoded{"av1.webm", kAv1, "yuv420p10le", "p010le"},
                      Encoded{"odd.webm", kVp9, "yuv420p", "nv12", "65x33"}, Encoded{"grey.mp4", kHevc, "gray", "gray"},
                      Encoded{"threads.mp4", kH264, "yuv420p", "nv12", "1024x512"}));

TEST_F(Backend, SeeksToTheKeyFrameBeforeAndSkipsWhatIsLateAndUnneeded) {
  ASSERT_TRUE(Open(folder_.Make("clip.mp4", NumberedPictures(14) + kH264 + "-b-pyramid none -g 7 -sc_threshold 0")));
  EXPECT_DOUBLE_EQ(backend_->streamInfo().durationSeconds, 1.4);
  ASSERT_TRUE(backend_->seek(1.1, 2, &error_));
  EXPECT_THAT(NextNumbers(2), ElementsAre(207, 208));
  ASSERT_TRUE(backend_->seek(0, 0, &error_));
  backend_->skipDisposableBefore(0.5);
  EXPECT_THAT(NextNumbers(5), ElementsAre(0, 3, 5, 6, 7));
}

TEST_F(Backend, ShowsNothingOfWhatAnEditListCutAway) {
  const std::string whole = folder_.Make("whole.mp4", NumberedPictures(20) + kH264);
  std::string bytes = ReadFile(folder_.Make("late.mp4", "-ss 0.5 -i " + whole + " -c copy"));
  bytes.replace(bytes.find("elst") + 12, 4, BigEndianBytes(300, 4));  // milliseconds
  ASSERT_TRUE(Open(folder_.Write("trimmed.mp4", bytes)));
  EXPECT_THAT(NextNumbers(7), ElementsAre(5, 6, 7, 105, 106, 107, 205));
}

TEST_F(Backend, FollowsAStreamThatChangesItsSizeAndDepthButNotItsChroma) {
  std::string stream;
  for (const char* form : {"-s 64x64 -pix_fmt yuv420p", "-s 32x48 -pix_fmt yuv420p10le", "-pix_fmt yuv444p"}) {
    stream += Ffmpeg(TestPictures(0.48) + kH264 + "-bf 0 " + form + " -f h264 -");
  }
  ASSERT_TRUE(Open(folder_.Make("clip.mp4", "-i " + folder_.Write("stream.h264", stream) + " -c copy"))) << error_;
  std::set<std::string> forms;
  for (VideoTextureFrame frame; (frame = Next()).hasPicture() && position_.loop == 0;) {
    forms.insert(std::to_string(frame.width) + " " + media::FourCCString(frame.pixelFormat));
  }
  EXPECT_THAT(forms, ElementsAre("32 x420", "64 420v"));
  EXPECT_EQ(error_, "format not supported: 4:4:4 chroma video");
}

TEST_F(Backend, TakesColourFactsThatOnlyTheStreamStates) {
  const std::string x265 =
      " -c:v libx265 -preset ultrafast -pix_fmt yuv420p10le -x265-params 'log-level=none:pools=1:colorprim=smpte432:"
      "transfer=smpte2084:colormatrix=bt709:range=full:master-display=G(1,1)B(1,1)R(1,1)WP(1,1)L(40000000,1)";
  for (const auto& [light, nits] : {std::pair{"'", 4000.0f}, {":max-cll=600,200'", 600.0f}}) {
    ASSERT_TRUE(Open(folder_.Make("clip.mp4", TestPictures(0.2) + x265 + light)));
    Next();
    EXPECT_EQ(VideoFrameColorDescription(Next()), (YuvColorDescription{YuvMatrix::kBt709, YuvRange::kFull, 10, false,
                                                                       YuvTransfer::kPq, YuvPrimaries::kP3D65, nits}));
  }
}

TEST_F(Backend, RefusesWithTheReason) {
  const auto made = [&](const std::string& name, const std::string& how) {
    return folder_.Make(name, TestPictures(0.1) + how);
  };
  std::string stretched = ReadFile(made("plain.mp4", kH264)), singular = stretched;
  const std::size_t matrix = stretched.find("tkhd") + 44;
  stretched.replace(matrix, 4, BigEndianBytes(0x7FFF0000, 4));
  singular.replace(matrix, 4, BigEndianBytes(0, 4));
  const std::pair<std::string, const char*> cases[] = {
      {"", "video media path must not be empty"},
      {"/none.mp4", "failed to open video file: read failed: cannot open the file: No such file or directory"},
      {made("clip.avi", ""), "format not supported: the container is not MP4, QuickTime, WebM or Matroska"},
      {made("vp8.webm", "-c:v libvpx"), "format not supported: unsupported: video codec V_VP8 is not supported"},
      {made("old.mp4", "-c:v mpeg4"), "format not supported: video codec 'mp4v'"},
      {made("444.mp4", kH264 + "-pix_fmt yuv444p"), "format not supported: 4:4:4 chroma video"},
      {made("444.webm", kVp9 + "-pix_fmt yuv444p"), "format not supported: 4:4:4 chroma video"},
      {made("422.mkv", kAv1 + "-pix_fmt yuv422p"), "format not supported: 4:2:2 chroma video"},
      {made("12.mp4", kHevc + "-pix_fmt yuv420p12le"), "format not supported: 12-bit video"},
      {made("pieces.mp4", kH264 + "-movflags empty_moov"), "fragmented MP4 not supported"},
      {folder_.Write("cut.mp4", stretched.substr(0, 500)), "failed to read the MP4 file: truncated"},
      {folder_.Write("cut.webm", ReadFile(made("whole.webm", kVp9)).substr(0, 270)),
       "failed to read the WebM file: truncated"},
      {folder_.Write("stretched.mp4", stretched), "video of 2097088x64 pixels, more than 8192x4352"},
      {folder_.Write("singular.mp4", singular), kInvalidDisplayTransform}};
  for (const auto& [path, text] : cases) {
    EXPECT_FALSE(Open(path)) << path;
    EXPECT_THAT(error_, HasSubstr(text));
  }
}

TEST_F(Backend, PlaysOnThroughDamagedPictures) {
  for (const std::string& encoder : {kH264, kHevc, kVp9, kAv1}) {
    std::string bytes = ReadFile(folder_.Make("clip.mp4", TestPictures() + encoder + "-g 5"));
    const std::size_t data = bytes.find("mdat"), size = bytes.find("moov") - data;
    std::mt19937 random(3);
    for (int i = 0; i < 100; ++i) bytes[data + size / 2 + random() % (size / 3)] = static_cast<char>(random());
    ASSERT_TRUE(Open(folder_.Write("damaged.mp4", bytes))) << error_;
    position_ = {};
    while (position_.loop < 2) ASSERT_TRUE(Next().hasPicture()) << encoder << error_;
  }
}

TEST_F(Backend, LetsGoOfALargeClipInMemory) {
  const std::string bytes = ReadFile(folder_.Make("clip.webm", NumberedPictures(3) + kVp9));
  for (const auto& [threshold, kept] :
       {std::pair{std::to_string(bytes.size() - 1), false}, {std::to_string(bytes.size()), true}, {"12abc", true}}) {
    auto image = std::make_shared<Image>(Image{.header = {.isClip = true}});
    ImageData& level = image->slots.emplace_back().levels.emplace_back();
    level.byteSize = std::ssize(bytes);
    level.pixels.reset(new std::uint8_t[bytes.size()]);
    std::ranges::copy(bytes, level.pixels.get());
    const std::weak_ptr<Image> watched = image;

    setenv("ZORVANE_VIDEO_SPILL_BYTES", threshold.c_str(), 1);
    EXPECT_TRUE(Open(std::move(image))) << error_;
    unsetenv("ZORVANE_VIDEO_SPILL_BYTES");
    EXPECT_EQ(!watched.expired(), kept) << threshold;
    EXPECT_THAT(NextNumbers(4), ElementsAre(0, 1, 2, 100));
  }
}

TEST_F(Backend, TheProbeTellsTheDisplaySizeAndADurationThatNoHeaderHas) {
  const std::string plain = folder_.Make("plain.mp4", TestPictures(0.4, "64x32") + kH264);
  const std::pair<std::string, std::uint32_t> cases[] = {
      {ReadFile(folder_.Make("turned.mp4", Turned(plain, 90))), 32},
      {Ffmpeg("-i " + plain + " -c copy -live 1 -f matroska -"), 64}};
  for (const auto& [bytes, width] : cases) {
    const auto facts = ProbeVideoMetadataFromMemory(BytesOf(bytes), &error_);
    ASSERT_TRUE(facts) << error_;
    EXPECT_EQ(std::tuple(facts->width, facts->height, facts->durationSeconds), std::tuple(width, 96 - width, 0.4));
  }
}

}  // namespace
}  // namespace zadaradud::video
