// Decides whether a stream can be played here, and describes it for the decoder.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "Media/ByteReader.h"
#include "Media/Codecs/Vp9FrameHeader.h"
#include "Media/VideoStreamInfo.h"
#include "Platform/Media/FormatDescription.h"

namespace zadaradud::media {

// Begins the texts that tell a stream which is not played from one that is broken.
inline const std::string kFormatNotSupported = "format not supported: ";

struct StreamFormat {
  std::shared_ptr<const ::media::FormatDescription> description;
  std::uint32_t codecType = 0;    // 'avc1', 'hvc1', 'av01' or 'vp09'
  std::uint32_t pixelFormat = 0;  // '420v', '420f', 'x420' or 'xf20'
  std::uint8_t bitDepth = 8;
  bool fullRange = false;
};

// `vp9Header` and the bytes of the first key frame supply what a container's record lacks; either may be absent.
bool MakeStreamFormat(const VideoStreamInfo& info, const Vp9FrameHeader* vp9Header, Bytes firstKeyFrame,
                      StreamFormat* format, std::string* error);

// False, with the reason, for a picture that would take too much memory.
bool CheckPictureSize(std::uint32_t width, std::uint32_t height, std::string* error);

}  // namespace zadaradud::media
