#pragma once

#include <string>

#include "Options.h"

namespace host {

// Plays a wallpaper without a display and writes what it shows to a file. False with the reason in `error`.
bool WriteSnapshot(const std::string& source, const Options& options, const std::string& pictureFile,
                   std::string& error);

}  // namespace host
