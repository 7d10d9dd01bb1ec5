// What the configuration records of the codecs say: 'avcC', 'hvcC', 'av1C' and 'vpcC'.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "Media/ByteReader.h"
#include "Media/Codecs/Vp9FrameHeader.h"
#include "Media/VideoStreamInfo.h"

namespace zadaradud::media {

// Writes only what the record states. False when it is malformed; a record of another type states nothing.
bool SummarizeCodecConfig(std::uint32_t type, Bytes record, std::uint8_t* bitDepth, ColourDescription* colour);

enum class ChromaSubsampling : std::uint8_t { kUnknown, k420, k422, k444, k400 };

// From the record, or else from the header of a VP9 stream's first key frame, which may be null.
ChromaSubsampling ChromaSubsamplingOf(const VideoStreamInfo& info, const Vp9FrameHeader* vp9Header);

// The parameter sets that an 'avcC' or 'hvcC' record lists, up to any damage.
std::vector<Bytes> ParameterSetsOf(std::uint32_t type, Bytes record);

// The bytes of the length before each unit of a sample; 0 for a record that does not say.
std::size_t NalLengthSizeOf(std::uint32_t type, Bytes record);

}  // namespace zadaradud::media
