#include "Scripting/ExportKeyword.h"

namespace zadaradud {
namespace {

bool MayBeginAStatement(std::string_view source, std::size_t position) {
  if (position == 0) return true;
  for (std::size_t length = 1; length <= 3 && length <= position; ++length)
    if (JsWhitespaceLength(source, position - length) == length) return true;
  const char before = source[position - 1];
  return before == ';' || before == '{' || before == '}';
}

}  // namespace

std::size_t JsWhitespaceLength(std::string_view source, std::size_t position) {
  if (position >= source.size()) return 0;
  const std::string_view three = source.substr(position, 3);
  if (three[0] == ' ' || (three[0] >= '\t' && three[0] <= '\r')) return 1;
  if (three.starts_with("\u00a0")) return 2;
  if (three.size() < 3) return 0;
  if (three >= "\u2000" && three <= "\u200a") return 3;
  for (const std::string_view blank : {"\u1680", "\u2028", "\u2029", "\u202f", "\u205f", "\u3000", "\ufeff"})
    if (three == blank) return 3;
  return 0;
}

bool ExportKeywordAt(std::string_view source, std::size_t position) {
  constexpr std::string_view kExport = "export";
  return position < source.size() && source.substr(position).starts_with(kExport) &&
         MayBeginAStatement(source, position) && JsWhitespaceLength(source, position + kExport.size()) > 0;
}

}  // namespace zadaradud
