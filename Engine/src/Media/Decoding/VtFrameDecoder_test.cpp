#include "Media/Decoding/VtFrameDecoder.h"

#include <gmock/gmock.h>

namespace zadaradud::media {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;

// A session that answers only when the test says so.
class Decoder : public ::testing::Test {
 protected:
  struct Session : ::media::DecompressionSession {
    explicit Session(Decoder& owner) : test(owner) {}
    bool usingHardware() const override { return false; }
    ::media::Status decode(const ::media::CompressedSample&, std::uint64_t tag) override {
      if (test.refusal_ == 0) test.tags_.push_back(tag);
      return test.refusal_;
    }
    ::media::Status finish() override { return 0; }
    ::media::Status discard() override {
      while (!test.tags_.empty()) test.Answer(99);
      return 0;
    }
    Decoder& test;
  };

  bool Create(std::size_t depth, std::int64_t timescale = 1000) {
    const auto make = [this](auto&, auto&, ::media::SessionCallbacks callbacks, auto&) {
      callbacks_ = std::move(callbacks);
      return std::make_unique<Session>(*this);
    };
    decoder_ = VtFrameDecoder::Create({std::make_shared<::media::FormatDescription>()}, timescale, depth,
                                      {.makeSession = make}, &error_);
    return decoder_ != nullptr;
  }

  SubmitResult Submit() { return decoder_->submit({}, {}, false, &error_); }
  void Answer(std::int64_t pts, ::media::Status status = 0) {
    callbacks_.done(tags_.front(), status);
    tags_.pop_front();
    if (status == 0) callbacks_.picture({std::make_shared<::media::PixelBuffer>(), pts});
  }
  void Decode(std::int64_t pts, ::media::Status status = 0) {
    ASSERT_EQ(Submit(), SubmitResult::kAccepted);
    Answer(pts, status);
  }
  // With nothing in flight, no time-out is waited for.
  std::vector<std::int64_t> Received() {
    std::vector<std::int64_t> times;
    for (DecodedFrame frame; (last_ = decoder_->receive(frame, 1h, &error_)) == ReceiveResult::kFrame;) {
      times.push_back(frame.pts);
    }
    return times;
  }

  ::media::SessionCallbacks callbacks_;
  std::deque<std::uint64_t> tags_;
  ::media::Status refusal_ = 0;
  std::unique_ptr<VtFrameDecoder> decoder_;
  ReceiveResult last_{};
  std::string error_;
};

TEST_F(Decoder, HandsPicturesOutInTheOrderOfTheirTimes) {
  Create(2);
  for (const int pts : {30, 10, 20, 40}) Decode(pts);
  EXPECT_EQ(Submit(), SubmitResult::kBusy);
  EXPECT_THAT(Received(), ElementsAre(10, 20));
  EXPECT_EQ(last_, ReceiveResult::kPending);
  ASSERT_TRUE(decoder_->drain(&error_));
  EXPECT_THAT(Received(), ElementsAre(30, 40));
  EXPECT_EQ(last_, ReceiveResult::kEnd);
}

TEST_F(Decoder, AResetDropsWhatIsInFlight) {
  Create(0);
  Submit();
  Submit();
  EXPECT_EQ(Submit(), SubmitResult::kBusy);
  ASSERT_TRUE(decoder_->reset(&error_));
  EXPECT_EQ(decoder_->skippedFrames(), 2u);
  Decode(5);
  EXPECT_THAT(Received(), ElementsAre(5));
}

TEST_F(Decoder, FailsForGoodAtTheNinetiethFailureInARow) {
  Create(0);
  for (int i = 0; i < 89; ++i) Decode(0, -7);
  Decode(1);
  for (int i = 0; i < 90; ++i) Decode(0, -7);
  EXPECT_THAT(Received(), ElementsAre());
  EXPECT_EQ(last_, ReceiveResult::kFailed);
  EXPECT_FALSE(decoder_->reset(&error_));
  EXPECT_EQ(error_, "the video decoder keeps failing (OSStatus -7)");
}

TEST_F(Decoder, BearsARefusedSampleButNotALostSession) {
  Create(0);
  refusal_ = -7;
  EXPECT_EQ(Submit(), SubmitResult::kAccepted);
  refusal_ = ::media::kInvalidSession;
  EXPECT_EQ(Submit(), SubmitResult::kFailed);
  EXPECT_EQ(error_, "the video decoder refused a sample (OSStatus -12903)");
}

TEST_F(Decoder, OnceCancelledGivesWhatIsReadyAndWaitsForNothing) {
  Create(0);
  Decode(1);
  Submit();
  decoder_->cancel();
  EXPECT_EQ(Submit(), SubmitResult::kFailed);
  EXPECT_THAT(Received(), ElementsAre(1));
  EXPECT_EQ(error_, "");
}

TEST_F(Decoder, RefusesTablesThatNoStreamHas) {
  EXPECT_FALSE(Create(17));
  EXPECT_EQ(error_, "the video's sample table reorders 17 frames, more than the 16 a decoder may hold");
  EXPECT_FALSE(Create(0, 2147483648));
  EXPECT_EQ(error_, "the video's time scale is out of range");
}

}  // namespace
}  // namespace zadaradud::media
