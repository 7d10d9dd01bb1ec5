#include "Media/Codecs/Vp9FrameHeader.h"

#include "Media/Codecs/BitReader.h"

namespace zadaradud::media {
namespace {

constexpr std::uint32_t kSyncCode = 0x498342;
constexpr std::uint8_t kBt601 = 1, kRgb = 7;

bool ReadColourConfig(BitReader& in, Vp9FrameHeader& header) {
  if (header.profile >= 2) header.bitDepth = in.flag() ? 12 : 10;
  header.colourSpace = in.bits(3);
  const bool rgb = header.colourSpace == kRgb;
  header.colourRange = rgb || in.flag();
  const bool alwaysHalved = header.profile % 2 == 0;
  if (alwaysHalved) return !rgb;
  header.subsamplingX = !rgb && in.flag();
  header.subsamplingY = !rgb && in.flag();
  return !in.flag();
}

// Answers what is wrong, or null.
const char* ReadHeader(BitReader& in, Vp9FrameHeader& header) {
  if (in.bits(2) != 2) return "bad VP9 frame marker";
  header.profile = in.flag();
  header.profile += 2 * in.flag();
  if (header.profile == 3 && in.flag()) return "reserved VP9 bit set";
  header.showExistingFrame = in.flag();
  if (header.showExistingFrame) {
    in.skip(3);
    return nullptr;
  }
  header.keyFrame = !in.flag();
  header.showFrame = in.flag();
  header.errorResilient = in.flag();
  if (!header.keyFrame) {
    header.intraOnly = !header.showFrame && in.flag();
    if (!header.errorResilient) in.skip(2);
    if (!header.intraOnly) return nullptr;
  }

  if (in.bits(24) != kSyncCode) return "bad VP9 sync code";
  if (header.intraOnly && header.profile == 0) {
    header.colourSpace = kBt601;
  } else if (!ReadColourConfig(in, header)) {
    return "invalid VP9 colour configuration";
  }
  header.colourConfigRead = true;
  if (header.intraOnly) in.skip(8);  // the references that it refreshes
  header.width = in.bits(16) + 1;
  header.height = in.bits(16) + 1;
  return nullptr;
}

}  // namespace

bool ParseVp9UncompressedHeader(Bytes frame, Vp9FrameHeader* header, Error* error) {
  BitReader in(frame);
  Vp9FrameHeader read;
  const char* const fault = ReadHeader(in, read);
  if (in.overrun()) return Fail(error, ErrorKind::kTruncated, "the VP9 frame header ends early", 0);
  if (fault) return Fail(error, ErrorKind::kCorrupt, fault, 0);
  *header = read;
  return true;
}

}  // namespace zadaradud::media
