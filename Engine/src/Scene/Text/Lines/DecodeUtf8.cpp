#include "Scene/Text/Lines/DecodeUtf8.h"

#include <bit>

namespace zadaradud {

std::u32string DecodeUtf8(std::string_view bytes) {
  constexpr char32_t kReplacement = 0xFFFD;
  std::u32string text;
  text.reserve(bytes.size());
  for (std::size_t at = 0; at < bytes.size();) {
    const auto lead = static_cast<unsigned char>(bytes[at++]);
    const int length = std::countl_one(lead);
    if (length < 2 || length > 4) {
      text += length == 0 ? lead : kReplacement;
      continue;
    }
    char32_t codePoint = lead & (0x7F >> length);
    const std::size_t end = at + length - 1;
    std::size_t next = at;
    for (; next < end && next < bytes.size() && (bytes[next] & 0xC0) == 0x80; ++next)
      codePoint = codePoint << 6 | (bytes[next] & 0x3F);
    text += next == end ? codePoint : kReplacement;
    if (next == end || next == bytes.size()) at = next;
  }
  return text;
}

}  // namespace zadaradud
