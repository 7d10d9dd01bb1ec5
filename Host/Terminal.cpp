#include "Terminal.h"

#include <cstdio>
#include <nlohmann/json.hpp>
#include <string>

namespace host {
namespace {

// Some terminals take stray bytes for control characters.
std::string AsUtf8(std::string_view bytes) {
  using nlohmann::json;
  return json::parse(json(bytes).dump(-1, ' ', false, json::error_handler_t::replace));
}

}  // namespace

void Tell(std::string_view line) {
  const std::string text = AsUtf8(line);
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
