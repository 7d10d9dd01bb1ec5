// The JSON of the translator's documents: a strict reader that keeps numbers as they were written and members in
// their order, duplicates included, and writers that each return the compact text of one value. Any thread.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/Result.h"

namespace xlat::json {

// A number as it stands in the document.
struct Number {
  std::string text;

  bool is_integer() const;               // written without point and exponent
  std::optional<double> as_f64() const;  // none when it is beyond a double
  std::optional<std::uint64_t> as_u64() const;
  bool operator==(const Number&) const = default;
};

struct Null {
  bool operator==(const Null&) const = default;
};
struct Value;
struct Member;
using Array = std::vector<Value>;
using Object = std::vector<Member>;

struct Value {
  std::variant<Null, bool, Number, std::string, Array, Object> kind;

  // The content when the value is of this kind, otherwise null.
  template <class Kind>
  const Kind* get() const {
    return std::get_if<Kind>(&kind);
  }
  bool operator==(const Value&) const;
};

struct Member {
  std::string key;
  Value value;
  bool operator==(const Member&) const = default;
};

// Written out, because clang 14 can't make this one itself.
inline bool Value::operator==(const Value& other) const { return kind == other.kind; }

struct JsonError {
  std::string message;
  std::uint64_t offset = 0;  // in bytes

  std::string text() const { return message + " at byte " + std::to_string(offset); }
  bool operator==(const JsonError&) const = default;
};

// Reads a whole document of UTF-8 text. At most 128 arrays and objects nest.
Result<Value, JsonError> parse(std::string_view text);

std::string null();
std::string boolean(bool value);
std::string string(std::string_view text);

// The shortest plain decimal that reads back as the same float; none for an infinity or NaN.
std::optional<std::string> f32_token(float value);

// Members are pairs of a key and the written text of its value.
std::string object(std::span<const std::pair<std::string_view, std::string>> members);
inline std::string object(std::initializer_list<std::pair<std::string_view, std::string>> members) {
  return object(std::span(members.begin(), members.size()));
}

// The items of any sequence, each written by `write`.
template <class Sequence, class Write>
std::string array(const Sequence& items, Write write) {
  std::string text = "[";
  for (const auto& item : items) {
    if (text.size() > 1) text += ',';
    text += write(item);
  }
  return text += ']';
}

}  // namespace xlat::json
