#include "Video/VideoDecodePump.h"

#include <utility>

#include "Media/Error.h"

namespace zadaradud::video {

using enum VideoDecodeStatus;

void VideoDecodePump::enter(State state) {
  if (std::exchange(state_, state) == State::kHoldingPacket) source_.ReleasePacket();
}

VideoDecodeResult VideoDecodePump::NextFrame(std::string* error) {
  for (std::uint32_t stalls = 0; state_ != State::kBroken;) {
    if (source_.IsCancelled()) return VideoDecodeResult::kDecodeCancelled;
    VideoDecodeStatus step = source_.ReceiveFrame(error);
    if (step == kDecodeOk) return VideoDecodeResult::kFrameDecoded;
    if (step == kDecodeAgain) {
      step = feed(error);
    } else if (step == kDecodeEnd) {
      step = source_.RestartAtStreamStart(error) ? kDecodeOk : kDecodeError;
      if (step == kDecodeOk) ResetForSeek(loopIndex_ + 1);
    }
    stalls = step == kDecodeAgain ? stalls + 1 : 0;
    if (stalls >= stallBudget_) media::Fail(error, "video decoder made no progress within its budget");
    if (stalls >= stallBudget_ || step == kDecodeError) enter(State::kBroken);
  }
  return VideoDecodeResult::kDecodeFailed;
}

VideoDecodeStatus VideoDecodePump::feed(std::string* error) {
  if (state_ == State::kDraining) return kDecodeAgain;
  const bool reading = state_ == State::kNeedPacket;
  const VideoDecodeStatus status = reading ? source_.ReadPacket(error) : source_.SendPacket(error);
  if (status == kDecodeOk) enter(reading ? State::kHoldingPacket : State::kNeedPacket);
  if (status != kDecodeEnd) return status;
  if (reading && source_.SendDrainRequest(error) == kDecodeError) return kDecodeError;
  enter(State::kDraining);
  return kDecodeOk;
}

void VideoDecodePump::ResetForSeek(std::uint64_t loopIndex) {
  if (state_ != State::kBroken) enter(State::kNeedPacket);
  loopIndex_ = loopIndex;
}

}  // namespace zadaradud::video
