// Tells whether a file of the host is still what it was, without reading it.
#pragma once

#include <ctime>
#include <string>

namespace zadaradud::fs {

// Whether a file or folder that was changed then would show another change by another time. Disks count time more or
// less coarsely, so that two changes soon after each other may look like one.
bool WouldShowAnotherChange(const std::timespec& changed);

// Equal stamps mean equal content. Empty when nobody can tell: the file is not there, or it changed so recently that
// another change could leave its time as it is.
std::string FileStamp(const std::string& hostPath);

}  // namespace zadaradud::fs
