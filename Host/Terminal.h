#pragma once

#include <string_view>

namespace host {

// Says something on standard error. Much of what is said comes from a wallpaper's files, so its control characters are
// replaced, and further lines are indented. Any thread.
void Tell(std::string_view line);

}  // namespace host
