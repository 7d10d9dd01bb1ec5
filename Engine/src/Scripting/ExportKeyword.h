// How the keyword "export" is found in the text of a script.
#pragma once

#include <cstddef>
#include <string_view>

namespace zadaradud {

// Bytes of the blank at the position, as the script language knows blanks; 0 for none, and past the end.
std::size_t JsWhitespaceLength(std::string_view source, std::size_t position);

// Whether "export" stands at the position, where a statement may begin, with a blank behind it.
bool ExportKeywordAt(std::string_view source, std::size_t position);

// Letters, digits, "$", "_", and every byte of a character beyond ASCII.
inline bool IsIdentifierCharacter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '$' ||
         static_cast<unsigned char>(c) >= 0x80;
}

}  // namespace zadaradud
