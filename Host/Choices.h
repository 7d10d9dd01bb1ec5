#pragma once

#include <optional>
#include <string>

#include "Options.h"

namespace host {

// The properties that the person typed, as the JSON that the engine takes: each a number, a switch or a text, like its
// value in the project file beside the source. None when a value does not fit, with the right form in `error`. Names
// that the project lacks are handed on, and the engine tells of them.
std::optional<std::string> ChoicesJson(const std::string& source, const Options& options, std::string& error);

}  // namespace host
