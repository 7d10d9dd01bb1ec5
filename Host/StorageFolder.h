#pragma once

#include <string>

namespace host {

// Where the scripts of a wallpaper keep their values: a folder of its own, so that no wallpaper reads or clears those
// of another. The engine makes it when there is something to keep. The source is a full path; the answer is empty for a
// user without a home.
std::string StorageFolder(const std::string& source);

}  // namespace host
