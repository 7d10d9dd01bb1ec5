#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "Audio/Decoding/PcmDecoder.h"

namespace zadaradud::media {
class MatroskaReader;
}

namespace zadaradud::sound {

struct MatroskaAudioLimits {
  std::uint64_t vorbisBytes = 64 << 20;  // of all packets of a Vorbis track together
};

// An Opus, Vorbis, AAC or MP3 track of a clip; the decoder keeps the reader alive. Null with one line in `error`.
std::unique_ptr<PcmDecoder> OpenMatroskaAudio(std::shared_ptr<media::MatroskaReader> reader, std::size_t track,
                                              std::string* error, const MatroskaAudioLimits& limits);

}  // namespace zadaradud::sound
