#include "Video/YuvColor.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <set>

#include "Platform/Media/Attachments.h"
#include "Platform/Media/PixelBufferPool.h"
#include "Utils/Log.h"

namespace zadaradud::video {
namespace {

using Vector = std::array<double, 3>;

template <class Enum>
std::uint64_t Bits(Enum value, int shift) {
  return static_cast<std::uint64_t>(value) << shift;
}

class SeenKeys {
 public:
  bool isNew(std::uint64_t key) {
    const std::lock_guard lock(mutex_);
    return keys_.insert(key).second;
  }

 private:
  std::mutex mutex_;
  std::set<std::uint64_t> keys_;
};

void ReportInferredColor(const YuvColorDescription& description) {
  static SeenKeys& seen = *new SeenKeys;  // a render thread may outlast the statics
  if (!description.inferred || !seen.isNew(Bits(description.range, 0) | Bits(description.matrix, 8))) return;
  ZLOG_INFO("video color metadata missing or unsupported; using %s %s range", YuvMatrixName(description.matrix),
            YuvRangeName(description.range));
}

std::optional<YuvMatrix> MatrixNamed(std::string_view name) {
  if (name == ::media::kItu709) return YuvMatrix::kBt709;
  if (name == ::media::kItu2020) return YuvMatrix::kBt2020Ncl;
  if (name == ::media::kItu601 || name == ::media::kSmpte240) return YuvMatrix::kBt601;
  return std::nullopt;
}

float PeakNitsOf(const ::media::Attachments& attachments) {
  const std::uint32_t content = ::media::attachedNumber(attachments, ::media::kContentLightLevelKey, 0, 2);
  return content ? content : ::media::attachedNumber(attachments, ::media::kMasteringDisplayKey, 16, 4) / 10000.0;
}

void DescribeTenBits(const ::media::Attachments& attachments, YuvColorDescription& description) {
  description.bitDepth = 10;
  const std::string_view transfer = ::media::attachedText(attachments, ::media::kTransferFunctionKey);
  if (transfer == ::media::kPq || transfer == ::media::kHlg) {
    description.transfer = transfer == ::media::kPq ? YuvTransfer::kPq : YuvTransfer::kHlg;
    description.peakNits = PeakNitsOf(attachments);
    if (description.inferred) description.matrix = YuvMatrix::kBt2020Ncl;
  }
  const std::string_view primaries = ::media::attachedText(attachments, ::media::kColorPrimariesKey);
  const bool likelyWide = description.transfer != YuvTransfer::kSdr || description.matrix == YuvMatrix::kBt2020Ncl;
  if (primaries == ::media::kItu2020 || (primaries.empty() && likelyWide))
    description.primaries = YuvPrimaries::kBt2020;
  if (primaries == ::media::kP3D65) description.primaries = YuvPrimaries::kP3D65;
}

double Dot(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

double Determinant(const std::array<Vector, 3>& m) {
  const auto &a = m[1], &b = m[2];
  return Dot(m[0], {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]});
}

Vector XyzOf(double x, double y) { return {x / y, 1, (1 - x - y) / y}; }

void FillGamutRows(YuvPrimaries source, std::array<std::array<float, 4>, 3>& rows) {
  constexpr Vector kXyzToBt709[] = {{3.2409699419045217, -1.5373831775700935, -0.4986107602930033},
                                    {-0.9692436362808795, 1.87596750150772, 0.04155505740717559},
                                    {0.05563007969699363, -0.2039769588889765, 1.0569715142428784}};
  const auto primaries = source == YuvPrimaries::kBt2020
                             ? std::array{XyzOf(0.708, 0.292), XyzOf(0.170, 0.797), XyzOf(0.131, 0.046)}
                             : std::array{XyzOf(0.680, 0.320), XyzOf(0.265, 0.690), XyzOf(0.150, 0.060)};
  for (int column = 0; column < 3; ++column) {
    // How much of this primary is in the white of D65, by Cramer's rule.
    auto withWhite = primaries;
    withWhite[column] = XyzOf(0.3127, 0.3290);
    const double share = Determinant(withWhite) / Determinant(primaries);
    for (int row = 0; row < 3; ++row) rows[row][column] = share * Dot(kXyzToBt709[row], primaries[column]);
  }
}

}  // namespace

const char* YuvMatrixName(YuvMatrix matrix) {
  constexpr const char* kNames[] = {"BT.601", "BT.709", "BT.2020 NCL", "unknown"};
  return kNames[std::min(static_cast<std::uint32_t>(matrix), 3u)];
}

const char* YuvRangeName(YuvRange range) { return range == YuvRange::kFull ? "full" : "limited"; }

YuvMatrix InferYuvMatrix(std::uint32_t width, std::uint32_t height) {
  return width > 1024 || height > 576 ? YuvMatrix::kBt709 : YuvMatrix::kBt601;
}

YuvColorDescription VideoFrameColorDescription(const VideoTextureFrame& frame) {
  if (!frame.pixelBuffer) return {};
  const ::media::Attachments& attachments = frame.pixelBuffer->attachments;
  const auto matrix = MatrixNamed(::media::attachedText(attachments, ::media::kYCbCrMatrixKey));
  YuvColorDescription description{
      .matrix = matrix.value_or(InferYuvMatrix(frame.width, frame.height)),
      .range = ::media::isFullRange(frame.pixelFormat) ? YuvRange::kFull : YuvRange::kLimited,
      .inferred = !matrix};
  if (::media::isTenBit(frame.pixelFormat)) DescribeTenBits(attachments, description);
  ReportInferredColor(description);
  return description;
}

YuvColorParams MakeYuvColorParams(const YuvColorDescription& description) {
  const std::uint32_t bits = std::clamp(description.bitDepth, 8u, 16u);
  const float largest = (1 << bits) - 1, step = 1 << (bits - 8);
  const bool full = description.range == YuvRange::kFull;
  const auto with = [&](float crToR, float cbToG, float crToG, float cbToB) {
    return YuvColorParams{.lumaOffset = full ? 0 : 16 * step / largest,
                          .lumaScale = full ? 1 : largest / (219 * step),
                          .chromaOffset = 128 * step / largest,
                          .chromaScale = largest / ((full ? 255 : 224) * step),
                          .crToR = crToR,
                          .cbToG = cbToG,
                          .crToG = crToG,
                          .cbToB = cbToB};
  };
  if (description.matrix == YuvMatrix::kBt709) return with(1.5748f, -0.187324f, -0.468124f, 1.8556f);
  if (description.matrix == YuvMatrix::kBt2020Ncl) return with(1.4746f, -0.164553f, -0.571353f, 1.8814f);
  return with(1.402f, -0.344136f, -0.714136f, 1.772f);
}

HdrConversionParams MakeHdrConversionParams(const YuvColorDescription& description) {
  HdrConversionParams params{.transfer = description.transfer};
  if (description.peakNits > 0) params.peakNits = std::min(description.peakNits, 10000.0f);
  params.convertGamut = description.primaries != YuvPrimaries::kBt709;
  if (params.convertGamut) FillGamutRows(description.primaries, params.gamutRows);
  return params;
}

std::uint32_t ConvertYuvCodeToRgb8(const YuvColorParams& params, std::uint8_t y, std::uint8_t cb, std::uint8_t cr) {
  const float luma = std::clamp((y / 255.0f - params.lumaOffset) * params.lumaScale, 0.0f, 1.0f);
  const float blue = (cb / 255.0f - params.chromaOffset) * params.chromaScale;
  const float red = (cr / 255.0f - params.chromaOffset) * params.chromaScale;
  const auto code = [](float value) {
    return static_cast<std::uint32_t>(std::lround(std::clamp(value, 0.0f, 1.0f) * 255));
  };
  return code(luma + params.crToR * red) | code(luma + params.cbToG * blue + params.crToG * red) << 8 |
         code(luma + params.cbToB * blue) << 16;
}

void ReportTenBitColor(const YuvColorDescription& description) {
  static SeenKeys& seen = *new SeenKeys;
  if (!seen.isNew(Bits(description.transfer, 0) | Bits(description.primaries, 4) | Bits(description.matrix, 8) |
                  Bits(description.range, 12) | Bits(description.peakNits, 16))) {
    return;
  }
  constexpr const char* kPrimariesNames[] = {"BT.709", "BT.2020", "P3-D65"};
  const char* const matrix = YuvMatrixName(description.matrix);
  const char* const primaries = kPrimariesNames[static_cast<int>(description.primaries)];
  const char* const range = YuvRangeName(description.range);
  if (description.transfer == YuvTransfer::kSdr) {
    ZLOG_INFO("10-bit video texture: %s, %s primaries, %s range, no tone map", matrix, primaries, range);
    return;
  }
  const bool stated = description.peakNits > 0;
  ZLOG_INFO("10-bit HDR video texture: %s %s, %s primaries, %s range, tone mapped to SDR from %.0f nits%s",
            description.transfer == YuvTransfer::kPq ? "PQ" : "HLG", matrix, primaries, range,
            stated ? description.peakNits : 1000, stated ? "" : " (assumed)");
}

}  // namespace zadaradud::video
