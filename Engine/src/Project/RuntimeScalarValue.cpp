#include "Project/RuntimeScalarValue.h"

#include <utility>

#include "Platform/Dispatch/Numbers.h"

namespace zadaradud {

bool StringIsTrue(std::string_view text) {
  constexpr std::string_view word = "true";
  if (text == "1") return true;
  if (text.size() != word.size()) return false;
  for (std::size_t i = 0; i < word.size(); ++i)
    if ((text[i] | 0x20) != word[i]) return false;
  return true;
}

RuntimeScalarValue RuntimeScalarValue::Bool(bool value) {
  return {Kind::Bool, value, value ? 1.0f : 0.0f, value ? "true" : "false"};
}

RuntimeScalarValue RuntimeScalarValue::Float(float value) {
  return {Kind::Number, value != 0, value, dispatch::writeFixed(value, 6)};
}

RuntimeScalarValue RuntimeScalarValue::String(std::string value) {
  const bool truth = StringIsTrue(value);
  return {Kind::Text, truth, 0, std::move(value)};
}

bool RuntimeScalarValue::asBool() const { return kind == Kind::Text ? StringIsTrue(text) : truth; }

float RuntimeScalarValue::asFloat() const {
  if (kind != Kind::Text) return number;
  std::string_view rest = text;
  return dispatch::takeNumber<float>(rest).value_or(0.0f);
}

}  // namespace zadaradud
