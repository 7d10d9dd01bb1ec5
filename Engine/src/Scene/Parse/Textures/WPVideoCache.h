// Video players need a file of the host. A clip inside a package is copied to one, once per content: the copies lie in
// a folder that only the user can read or write, and stay there.
#pragma once

#include <string>
#include <string_view>

#include "Fs/IBinaryStream.h"

namespace zadaradud {

// The path of a complete copy, whose name ends with `extension` (".mp4"); empty when there can't be one. Any number of
// threads and processes may ask at once.
std::string CacheVideoByContent(fs::IBinaryStream& stream, std::string_view extension);

}  // namespace zadaradud
