// Tells whether a file of the host is still what it was, without reading it.
#pragma once

#include <string>

namespace zadaradud::fs {

// Equal stamps mean equal content. Empty when nobody can tell: the file is not there, or it changed so recently that
// another change could leave its time as it is.
std::string FileStamp(const std::string& hostPath);

}  // namespace zadaradud::fs
