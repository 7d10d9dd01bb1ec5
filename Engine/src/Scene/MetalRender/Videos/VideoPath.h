#pragma once

#include <cstdint>

namespace zadaradud::metal {

// How the pictures of a video reach the draws. Hosts see these numbers.
enum class VideoImportPath : std::uint8_t {
  None = 0,
  Bgra = 1,
  Planes = 2,
  Converted = 3,
  Mixed = 4,         // both, or videos that differ
  PlanesComing = 5,  // converted, while a shader that reads planes is being built
  TenBit = 6,
};

// How the draws of a frame read a video.
struct VideoConsumerDemand {
  bool planes = false, converted = true;
  bool thrown = false;  // by a lamp, which shows it enlarged
  bool operator==(const VideoConsumerDemand&) const = default;
};

}  // namespace zadaradud::metal
