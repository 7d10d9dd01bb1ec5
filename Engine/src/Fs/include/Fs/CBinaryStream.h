// Streams over files of the host.
#pragma once

#include <memory>
#include <string_view>

#include "Fs/IBinaryStream.h"

namespace zadaradud::fs {

// Opens a file with a mode of fopen: "rb" for an IBinaryStream, "wb+" for an IBinaryStreamW. Null after a log line.
template <class Stream>
std::shared_ptr<Stream> t_CreateCBinaryStream(std::string_view hostPath, const char* mode);

}  // namespace zadaradud::fs
