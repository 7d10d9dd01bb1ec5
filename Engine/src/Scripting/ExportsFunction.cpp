#include "Scripting/ExportsFunction.h"

#include <cstddef>

#include "Scripting/ExportKeyword.h"

namespace zadaradud {
namespace {

std::string_view SkipBlanks(std::string_view text) {
  while (const std::size_t length = JsWhitespaceLength(text, 0)) text.remove_prefix(length);
  return text;
}

bool MayEndAWord(std::string_view text) {
  return text.empty() || JsWhitespaceLength(text, 0) > 0 || !IsIdentifierCharacter(text[0]);
}

}  // namespace

bool ExportsFunction(std::string_view script, std::string_view name) {
  constexpr std::string_view kExport = "export", kFunction = "function";
  for (std::size_t at = script.find(kExport); at != script.npos; at = script.find(kExport, at + 1)) {
    if (!ExportKeywordAt(script, at)) continue;
    std::string_view rest = SkipBlanks(script.substr(at + kExport.size()));
    if (!rest.starts_with(kFunction)) continue;
    rest.remove_prefix(kFunction.size());
    if (JsWhitespaceLength(rest, 0) == 0) continue;
    rest = SkipBlanks(rest);
    if (rest.starts_with(name) && MayEndAWord(rest.substr(name.size()))) return true;
  }
  return false;
}

}  // namespace zadaradud
