// A decoder takes samples and gives pictures some time later. The pump makes one call of that: it feeds, collects,
// drains at the end of the clip, starts it again, and gives up when nothing moves. One thread; it never waits itself.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

namespace zadaradud::video {

enum class VideoDecodeStatus { kDecodeOk, kDecodeAgain, kDecodeEnd, kDecodeError };
enum class VideoDecodeResult { kFrameDecoded, kDecodeCancelled, kDecodeFailed };

class VideoDecodeSource {
 public:
  virtual ~VideoDecodeSource() = default;
  virtual VideoDecodeStatus ReadPacket(std::string* error) = 0;
  // "Again": the packet was not taken. "End": the decoder wants no more.
  virtual VideoDecodeStatus SendPacket(std::string* error) = 0;
  virtual void ReleasePacket() {}
  virtual VideoDecodeStatus SendDrainRequest(std::string* error) = 0;
  // "End": a drain has emptied the decoder.
  virtual VideoDecodeStatus ReceiveFrame(std::string* error) = 0;
  virtual bool RestartAtStreamStart(std::string* error) = 0;
  virtual bool IsCancelled() const = 0;
};

class VideoDecodePump {
 public:
  // `stallBudget`: so many steps in a row without progress are a failure.
  VideoDecodePump(VideoDecodeSource& source, std::uint32_t stallBudget)
      : source_(source), stallBudget_(std::max(stallBudget, 1u)) {}

  // The picture waits in the source. After a failure every call fails, without a text.
  VideoDecodeResult NextFrame(std::string* error);

  void ResetForSeek(std::uint64_t loopIndex);
  // How often the clip has started again.
  std::uint64_t loopIndex() const { return loopIndex_; }

 private:
  enum class State { kNeedPacket, kHoldingPacket, kDraining, kBroken };

  // "Ok" is progress.
  VideoDecodeStatus feed(std::string* error);
  void enter(State state);

  VideoDecodeSource& source_;
  const std::uint32_t stallBudget_;
  State state_ = State::kNeedPacket;
  std::uint64_t loopIndex_ = 0;
};

}  // namespace zadaradud::video
