// What the codes of a decoded picture mean, and the numbers with which a shader makes RGB of them. Any thread.
#pragma once

#include <array>
#include <cstdint>

#include "Video/VideoTextureFrame.h"

namespace zadaradud::video {

enum class YuvMatrix : std::uint32_t { kBt601, kBt709, kBt2020Ncl };
enum class YuvRange : std::uint32_t { kLimited, kFull };
enum class YuvTransfer : std::uint32_t { kSdr, kPq, kHlg };
enum class YuvPrimaries : std::uint8_t { kBt709, kBt2020, kP3D65 };

const char* YuvMatrixName(YuvMatrix matrix);
const char* YuvRangeName(YuvRange range);

struct YuvColorDescription {
  YuvMatrix matrix = YuvMatrix::kBt709;
  YuvRange range = YuvRange::kLimited;
  std::uint32_t bitDepth = 8;
  bool inferred = false;  // the matrix was guessed
  // Only ten-bit pictures are asked for the rest.
  YuvTransfer transfer = YuvTransfer::kSdr;
  YuvPrimaries primaries = YuvPrimaries::kBt709;
  float peakNits = 0;  // 0: not given

  bool operator==(const YuvColorDescription&) const = default;
};

// For codes scaled to 0..1: Y = (Y' - lumaOffset) lumaScale, C = (C' - chromaOffset) chromaScale, and then
// R = Y + crToR Cr, G = Y + cbToG Cb + crToG Cr, B = Y + cbToB Cb. Shaders read it as it lies in memory.
struct YuvColorParams {
  float lumaOffset = 0, lumaScale = 1, chromaOffset = 0, chromaScale = 1;
  float crToR = 0, cbToG = 0, crToG = 0, cbToB = 0;
};

// Shaders read it as it lies in memory.
struct HdrConversionParams {
  YuvTransfer transfer = YuvTransfer::kSdr;
  float peakNits = 1000, sdrWhiteNits = 203;
  std::uint32_t convertGamut = 0;
  std::array<std::array<float, 4>, 3> gamutRows{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};  // linear light to BT.709
};

// What players assume of a picture that does not say.
YuvMatrix InferYuvMatrix(std::uint32_t width, std::uint32_t height);

// A guess is logged, once in a process for each kind.
YuvColorDescription VideoFrameColorDescription(const VideoTextureFrame& frame);

YuvColorParams MakeYuvColorParams(const YuvColorDescription& description);
HdrConversionParams MakeHdrConversionParams(const YuvColorDescription& description);

// R | G << 8 | B << 16, of eight-bit codes.
std::uint32_t ConvertYuvCodeToRgb8(const YuvColorParams& params, std::uint8_t y, std::uint8_t cb, std::uint8_t cr);

// Logs how such pictures are shown, once in a process for each description.
void ReportTenBitColor(const YuvColorDescription& description);

}  // namespace zadaradud::video
