#include "Scripting/Engine/ScriptValue.h"

namespace zadaradud {
namespace {

constexpr char kSurrogateLead = '\xED';

}  // namespace

std::optional<double> ToNumber(JSContext* js, JSValueConst value) {
  double number;
  if (!JS_IsException(value) && JS_ToFloat64(js, &number, value) == 0) return number;
  DiscardException(js);
  return std::nullopt;
}

std::optional<std::string> ToText(JSContext* js, JSValueConst value, std::size_t longest) {
  std::size_t length = 0;
  const char* const bytes = JS_IsException(value) ? nullptr : JS_ToCStringLen(js, &length, value);
  if (!bytes) {
    DiscardException(js);
    return std::nullopt;
  }
  std::string text = WithoutLoneSurrogates(CutText({bytes, length}, longest));
  JS_FreeCString(js, bytes);
  return text;
}

std::string_view CutText(std::string_view text, std::size_t longest) {
  if (text.size() <= longest) return text;
  while (longest > 0 && (text[longest] & 0xC0) == 0x80) --longest;
  return text.substr(0, longest);
}

bool MayHoldLoneSurrogates(std::string_view text) { return text.find(kSurrogateLead) != text.npos; }

std::string WithoutLoneSurrogates(std::string_view text) {
  std::string mended(text);
  for (std::size_t at = text.find(kSurrogateLead); at != text.npos; at = text.find(kSurrogateLead, at + 1))
    if (at + 2 < text.size() && static_cast<unsigned char>(text[at + 1]) >= 0xA0) mended.replace(at, 3, "\ufffd");
  return mended;
}

}  // namespace zadaradud
