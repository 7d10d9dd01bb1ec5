// The value of a user property (slider, checkbox, colour, text ...), readable as a boolean, a number or a text at once.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

namespace zadaradud {

// True for "1" and for "true" in any letter case.
bool StringIsTrue(std::string_view text);

struct RuntimeScalarValue {
  enum class Kind : std::int32_t { Bool = 0, Number = 1, Text = 2 };

  static RuntimeScalarValue Bool(bool value);
  static RuntimeScalarValue Float(float value);
  static RuntimeScalarValue String(std::string value);

  bool asBool() const;
  float asFloat() const;  // of a text: the number that it begins with, else 0
  const std::string& asString() const { return text; }

  bool operator==(const RuntimeScalarValue&) const = default;

  Kind kind = Kind::Text;
  bool truth = false;
  float number = 0;
  std::string text;
};

// By property name.
using PropertyMap = std::unordered_map<std::string, RuntimeScalarValue>;

}  // namespace zadaradud
