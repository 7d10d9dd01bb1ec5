// What a container says of its video stream. Both readers fill these records; all that follows reads only them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "Media/DisplayMatrix.h"
#include "Media/Rational.h"

namespace zadaradud::media {

constexpr std::uint32_t FourCC(const char (&text)[5]) {
  std::uint32_t code = 0;
  for (int i = 0; i < 4; ++i) code = code << 8 | static_cast<std::uint8_t>(text[i]);
  return code;
}

// Four characters; '?' stands for one that cannot be printed.
std::string FourCCString(std::uint32_t code);

// In the code points of H.273, where 2 is "unspecified".
struct ColourDescription {
  enum Source : std::uint8_t { kNone, kNclx, kNclc, kVpcC, kMatroska };

  Source source = kNone;
  std::uint16_t primaries = 2, transfer = 2, matrix = 2;
  bool fullRange = false;
  bool operator==(const ColourDescription&) const = default;
};

struct VideoStreamInfo {
  std::uint32_t codec = 0;       // 'vp09', 'av01', 'avc1', 'hvc1', ...
  std::uint32_t configType = 0;  // 'vpcC', 'av1C', 'avcC', 'hvcC', or 0 without a record
  std::vector<std::uint8_t> config;
  std::uint32_t width = 0, height = 0;                // as coded
  std::uint32_t displayWidth = 0, displayHeight = 0;  // 0: not given
  DisplayMatrix displayMatrix = kIdentityDisplayMatrix;
  Rational pixelAspect;
  ColourDescription colour;
  std::uint8_t bitDepth = 0;   // 0: not given
  std::int64_t timescale = 0;  // ticks per second, for the next two and for the samples
  std::int64_t duration = 0;
  std::int64_t endTime = 0;                         // of the sample that ends last
  Rational minFrameDuration, averageFrameDuration;  // seconds
  std::uint32_t trackId = 0;
};

// One compressed picture. Tables of them are in decode order.
struct Sample {
  std::uint64_t offset = 0;
  std::int64_t dts = 0, pts = 0, duration = 0;
  std::uint32_t size = 0;  // without a prefix that the reader adds
  bool keyFrame = false;
};

// The most samples that are decoded before one and shown after it.
std::size_t ReorderDepth(const std::vector<Sample>& samples);

}  // namespace zadaradud::media
