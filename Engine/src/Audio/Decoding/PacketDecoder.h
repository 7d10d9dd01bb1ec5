// What the decoders of sound files and of clips' tracks share: the codec, and the sound that waits to be read.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Audio/Decoding/PcmDecoder.h"
#include "Audio/Decoding/Resampler.h"

struct AVCodecContext;
struct AVFrame;
struct AVPacket;

namespace zadaradud::sound {

class PacketDecoder : public PcmDecoder {
 public:
  ~PacketDecoder() override;

  PcmFormat format() const final { return format_; }
  std::size_t read(float* out, std::size_t frames) final;
  // Also the first start. It decodes a little, for only that tells the true format.
  bool rewind() final;
  bool failed() const final { return !failure_.empty(); }
  std::string failure() const final { return failure_; }

 protected:
  PacketDecoder();

  // Goes to the first packet, and sets `codec` to one that is filled in but not opened. False after fail().
  virtual bool start() = 0;
  // Hands the next packet to decode(). False at the end.
  virtual bool decodeNext() = 0;

  // Appends to `decoded`. A few damaged packets are passed over, and told of as the failure at the end.
  void decode(const AVPacket* packet);
  bool fail(std::string reason);  // false

  AVCodecContext* codec = nullptr;
  AVPacket* const packet;
  std::vector<float> decoded;  // empty whenever decodeNext is called

 private:
  bool refill();
  bool take(const AVFrame& frame);

  AVFrame* frame_;
  PcmFormat format_;
  std::optional<Resampler> toFormat_;
  std::size_t position_ = 0;  // in `decoded`
  int damaged_ = 0;
  bool ended_ = false;
  std::string failure_;
};

}  // namespace zadaradud::sound
