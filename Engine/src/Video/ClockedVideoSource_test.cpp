#include "Video/ClockedVideoSource.h"
#include "Utils/Testing.h"

#include <gtest/gtest.h>

#include <atomic>

#include "Media/TestClips.h"
#include "Video/NativeVideoBackend.h"

namespace zadaradud::video {
namespace {

using namespace std::chrono_literals;

// Ten seconds of ten pictures a second, each a key frame's tenth. A picture's width is its number + 1.
struct FakeClip : VideoFrameBackend {
  bool open(std::string*) override { return true; }
  VideoStreamTiming streamInfo() const override { return {10, 0.1, 0}; }
  VideoDecodeResult decodeNext(DecodedPosition& position, std::string* error) override {
    if (hangs) cancelled.wait(false);
    if (cancelled) return VideoDecodeResult::kDecodeCancelled;
    if (next == breaksAt) {
      media::Fail(error, "it broke");
      return VideoDecodeResult::kDecodeFailed;
    }
    next = std::max(next, next / 100 * 100 + firstPicture);
    ++decoded;
    position = {next % 100 / 10.0, static_cast<std::uint64_t>(next / 100)};
    ++next;
    return VideoDecodeResult::kFrameDecoded;
  }
  bool takeFrame(VideoTextureFrame& frame, std::string*) override { return (frame.width = (next - 1) % 100 + 1); }
  void discardFrame() override {}
  bool seek(double seconds, std::uint64_t loop, std::string*) override {
    next = 100 * loop + 10 * static_cast<int>(seconds);
    return true;
  }
  std::uint64_t loopIndex() const override { return next / 100; }
  void skipDisposableBefore(double) override {}
  void cancel() override {
    cancelled = true;
    cancelled.notify_all();
  }
  void close() override {}

  int next = 0, firstPicture = 0, breaksAt = -1;
  bool hangs = false;
  std::atomic<int> decoded = 0;
  std::atomic<bool> cancelled = false;
};

class Clocked : public ::testing::Test {
 protected:
  bool Prime(std::chrono::milliseconds patience = testing::Patience()) {
    source_.emplace(std::move(owned_), "clip", patience);
    return source_->prime(&error_);
  }

  template <class Condition>
  static bool Eventually(Condition condition) {
    for (const auto end = std::chrono::steady_clock::now() + testing::Patience();
         std::chrono::steady_clock::now() < end;) {
      if (condition()) return true;
      std::this_thread::sleep_for(100us);
    }
    return false;
  }

  // The number of the picture on show at this time, once the queue behind it is full.
  int PictureAt(double seconds) {
    const auto settled = [&] {
      const VideoSourceStats before = source_->sourceStats();
      source_->syncPlayback({.seconds = seconds}, &error_);
      source_->refreshFrame(&error_);
      const bool caughtUp = source_->currentFrame().presentationSeconds + 0.2 > seconds;
      return caughtUp && before.seeks == source_->sourceStats().seeks &&
             before.framesQueued >= source_->currentFrame().serial + 8 &&
             source_->currentFrame().serial > lastBeforeSeek_;
    };
    lastBeforeSeek_ = seconds < lastSeconds_ - 0.2 ? source_->sourceStats().framesQueued : 0;
    lastSeconds_ = seconds;
    EXPECT_TRUE(Eventually(settled)) << seconds;
    return static_cast<int>(source_->currentFrame().width) - 1;
  }

  testing::LogCapture log_;
  std::unique_ptr<FakeClip> owned_ = std::make_unique<FakeClip>();
  FakeClip& clip_ = *owned_;
  std::optional<ClockedVideoSource> source_;
  std::string error_;
  double lastSeconds_ = 0;
  std::uint64_t lastBeforeSeek_ = 0;
};

TEST_F(Clocked, FollowsARunningClockThroughLoopsWithoutASeek) {
  ASSERT_TRUE(Prime());
  for (int tenth = 0; tenth <= 250; tenth += 5) ASSERT_EQ(PictureAt(tenth / 10.0 + 0.05), tenth % 100);
  EXPECT_EQ(source_->loopCount(), 2u);
  EXPECT_NEAR(source_->playbackSeconds(), 5.05, 1e-9);
  EXPECT_NEAR(source_->frameDurationSeconds(), 0.1, 1e-9);
  EXPECT_EQ(source_->sourceStats().seeks, 0u);
}

TEST_F(Clocked, SeeksOnceForEachJumpAndNotForAStumble) {
  ASSERT_TRUE(Prime());
  EXPECT_EQ(PictureAt(38.45), 84);
  EXPECT_EQ(PictureAt(38.3), 84);
  EXPECT_EQ(source_->sourceStats().seeks, 1u);
  EXPECT_EQ(PictureAt(2.75), 27);
  EXPECT_EQ(source_->sourceStats().seeks, 2u);
}

TEST_F(Clocked, DecodesEightPicturesAheadAndThenSleeps) {
  ASSERT_TRUE(Prime());
  PictureAt(0);
  std::this_thread::sleep_for(50ms);
  EXPECT_EQ(clip_.decoded, 9);
}

TEST_F(Clocked, AClockThatEndedStaysOnTheLastPicture) {
  ASSERT_TRUE(Prime());
  EXPECT_EQ(PictureAt(0.0995), 1) << "within a pass, a picture may come a little early";
  EXPECT_EQ(PictureAt(10 - 0.001), 99);
  EXPECT_EQ(PictureAt(10), 0);
}

TEST_F(Clocked, WaitsForAFirstPictureThatLiesLateWithoutSeeking) {
  clip_.firstPicture = 10;
  ASSERT_TRUE(Prime());
  EXPECT_EQ(PictureAt(0.1), 10);
  EXPECT_EQ(source_->sourceStats().seeks, 0u);
}

TEST_F(Clocked, AJumpThatIsCalledOffDoesNotFreezeThePicture) {
  ASSERT_TRUE(Prime());
  PictureAt(0);
  source_->syncPlayback({.seconds = 8}, &error_);
  source_->refreshFrame(&error_);
  lastSeconds_ = 8;
  EXPECT_EQ(PictureAt(0.55), 5);
}

TEST_F(Clocked, ARealClipBearsJumpsThatOvertakeEachOtherAndAnEndAtAnyMoment) {
  const testing::ClipFolder folder;
  const std::string path = folder.Make("clip.mp4", testing::NumberedPictures(50) + testing::kH264 + "-g 12");
  for (int round = 0; round < 10; ++round) {
    source_.emplace(std::make_unique<NativeVideoBackend>(path), "clip", testing::Patience());
    ASSERT_TRUE(source_->prime(&error_)) << error_;
    const auto numberAt = [&](double seconds) {
      EXPECT_TRUE(source_->syncPlayback({.seconds = seconds}, &error_) && source_->refreshFrame(&error_)) << error_;
      return (static_cast<int>(source_->currentFrame().pixelBuffer->planes[0].bytes[0]) - 14) / 4;
    };
    for (const double seconds : {3.0, 1e30, 17.0, 0.0, 90.0}) numberAt(seconds);
    EXPECT_TRUE(Eventually([&] { return numberAt(10.05 + 0.5 * round) == 5 * round; })) << round;
    numberAt(4);
  }
}

TEST_F(Clocked, KeepsItsLastPictureAfterAFailureAndSaysWhy) {
  clip_.breaksAt = 3;
  ASSERT_TRUE(Prime());
  EXPECT_TRUE(Eventually([&] { return !source_->syncPlayback({}, &error_); }));
  EXPECT_EQ(error_, "it broke");
  EXPECT_TRUE(source_->refreshFrame(&error_));
  EXPECT_EQ(source_->currentFrame().width, 1u);
  source_.reset();
  EXPECT_EQ(log_.Take(), std::vector<std::string>{"1 video decoding stopped for \"clip\": it broke"});
}

TEST_F(Clocked, GivesUpOnAFirstPictureThatNeverComes) {
  clip_.hangs = true;
  EXPECT_FALSE(Prime(10ms));
  EXPECT_EQ(error_, "timed out waiting for the first video frame");
  EXPECT_FALSE(source_->refreshFrame(&error_));
  EXPECT_EQ(OpenVideoDecoderCount(), 0u);
}

}  // namespace
}  // namespace zadaradud::video
