#include "Scripting/ExportsFunction.h"

#include <cstddef>

namespace zadaradud {
namespace {

// Bytes of the blank that the text begins with, as the script language knows them; 0 for none.
std::size_t BlankLength(std::string_view text) {
  if (text.empty()) return 0;
  const unsigned char first = text[0];
  if (first == ' ' || (first >= '\t' && first <= '\r')) return 1;
  if (text.starts_with("\u00a0")) return 2;
  if (text.size() < 3) return 0;
  const std::string_view three = text.substr(0, 3);
  if (three >= "\u2000" && three <= "\u200a") return 3;
  for (const std::string_view blank : {"\u1680", "\u2028", "\u2029", "\u202f", "\u205f", "\u3000", "\ufeff"})
    if (three == blank) return 3;
  return 0;
}

std::string_view SkipBlanks(std::string_view text) {
  while (const std::size_t length = BlankLength(text)) text.remove_prefix(length);
  return text;
}

bool MayEndAWord(std::string_view text) {
  if (text.empty() || BlankLength(text) > 0) return true;
  const unsigned char c = text[0];
  const bool letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
  return c < 0x80 && !letter && !(c >= '0' && c <= '9') && c != '_' && c != '$';
}

// Whether a statement may begin at `position`.
bool MayBeginAStatement(std::string_view script, std::size_t position) {
  if (position == 0) return true;
  for (std::size_t length = 1; length <= 3 && length <= position; ++length)
    if (BlankLength(script.substr(position - length)) == length) return true;
  const char before = script[position - 1];
  return before == ';' || before == '{' || before == '}';
}

}  // namespace

bool ExportsFunction(std::string_view script, std::string_view name) {
  constexpr std::string_view kExport = "export", kFunction = "function";
  for (std::size_t at = script.find(kExport); at != script.npos; at = script.find(kExport, at + 1)) {
    std::string_view rest = script.substr(at + kExport.size());
    if (!MayBeginAStatement(script, at) || BlankLength(rest) == 0) continue;
    rest = SkipBlanks(rest);
    if (!rest.starts_with(kFunction)) continue;
    rest.remove_prefix(kFunction.size());
    if (BlankLength(rest) == 0) continue;
    rest = SkipBlanks(rest);
    if (rest.starts_with(name) && MayEndAWord(rest.substr(name.size()))) return true;
  }
  return false;
}

}  // namespace zadaradud
