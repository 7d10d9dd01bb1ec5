// The system's video decoder, for one stream: libavcodec, in software, on a worker thread of its own.
//
// One thread hands in samples. The answers come on the worker, through two callbacks, because a codec with several
// threads takes many samples before it gives the first picture. Nothing arrives once the destructor has returned.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "Platform/Media/FormatDescription.h"

namespace media {

// 0 is success; libavcodec's own codes pass through.
using Status = int;
inline constexpr Status kOutOfMemory = -108, kInvalidSession = -12903, kNoDecoder = -12906,
                        kDecoderNotAvailableNow = -12913;

struct CompressedSample {
  std::span<const uint8_t> bytes;
  int64_t pts = 0, dts = 0, duration = 0;  // in any unit
  bool keyFrame = false;
};

struct DecodedPicture {
  std::shared_ptr<const PixelBuffer> buffer;
  int64_t pts = 0;
  std::string refusal;  // without a buffer: what kind of video the stream has turned out to be
};

struct SessionCallbacks {
  std::function<void(uint64_t tag, Status)> done;  // once for each sample that `decode` accepted
  std::function<void(DecodedPicture)> picture;
};

struct SessionOptions {
  bool fullRange = false;
  unsigned reorderDepth = 0;
};

class DecompressionSession {
 public:
  virtual ~DecompressionSession() = default;
  virtual bool usingHardware() const = 0;

  // Copies the sample and returns.
  virtual Status decode(const CompressedSample& sample, uint64_t tag) = 0;

  // Both wait until every sample is done, and leave the session ready for a key frame. The first lets out the pictures
  // that the codec still holds, the second drops them.
  virtual Status finish() = 0;
  virtual Status discard() = 0;
};

bool canDecode(uint32_t codec);

// Few, since each delays the first picture and holds one of its own.
unsigned decoderThreadsFor(uint32_t width, uint32_t height);

std::unique_ptr<DecompressionSession> makeDecompressionSession(const FormatDescription& format,
                                                               const SessionOptions& options,
                                                               SessionCallbacks callbacks, Status& status);

}  // namespace media
