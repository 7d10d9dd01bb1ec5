#include "Terminal.h"

#include <cstdio>
#include <string>

#include "Platform/Dispatch/Utf8.h"

namespace host {

void Tell(std::string_view line) {
  const std::string text = dispatch::asUtf8(line);  // some terminals take stray bytes for control characters
  std::string shown = "zorvane: ";
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto byte = static_cast<unsigned char>(text[i]);
    if (byte == '\n') {
      shown += "\n    ";
    } else if (byte == 0xC2 && static_cast<unsigned char>(text[i + 1]) < 0xA0) {
      shown += '?';
      ++i;
    } else {
      shown += byte == '\t' ? ' ' : byte < 0x20 || byte == 0x7F ? '?' : text[i];
    }
  }
  std::fprintf(stderr, "%s\n", shown.c_str());
}

}  // namespace host
