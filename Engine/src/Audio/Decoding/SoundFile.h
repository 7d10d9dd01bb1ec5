#pragma once

#include <memory>
#include <string>

#include "Audio/Decoding/PcmDecoder.h"
#include "Fs/IBinaryStream.h"

namespace zadaradud::sound {

// Ogg (Vorbis, Opus), MP3, WAV, FLAC or M4A, told by its bytes and decoded piece by piece. Nothing but this stream is
// ever read, whatever the file names; the decoder moves its position. Null with one line in `error`.
std::unique_ptr<PcmDecoder> OpenSoundFile(std::shared_ptr<fs::IBinaryStream> file, std::string* error);

}  // namespace zadaradud::sound
