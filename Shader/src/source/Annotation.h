// The settings that shaders keep in comments: an object much like JSON behind `//`. Authors write it by hand, so that
// nothing about its form is an error: what cannot be read ends it there.
//
// Keys and strings are views of the comment as it was written, escapes included.
#pragma once

#include <optional>
#include <string_view>
#include <variant>
#include <vector>

#include "base/Result.h"
#include "documents/RequestError.h"
#include "documents/Response.h"

namespace xlat::annotation {

struct Entry {
  enum class Kind { String, Object, Array, Bare };

  std::string_view key;
  std::string_view value;  // of an object or array with its brackets, of a string without its quotes
  Kind kind = Kind::Bare;
};

struct NumberDefault {
  float value = 0;
  std::string_view text;
};
// The `default` of an annotation: none, a text, a number, a flag, or something that no uniform can start with.
struct Other {};
using Default = std::variant<std::monostate, std::string_view, NumberDefault, bool, Other>;

class AnnotationJson {
 public:
  // From a comment with an object in it.
  static std::optional<AnnotationJson> parse(std::string_view comment);
  // From a text that is an object and nothing else.
  static std::optional<AnnotationJson> parse_object(std::string_view text);

  // The string behind this key; nothing when another kind of value stands there.
  std::optional<std::string_view> string(std::string_view key) const;
  Result<Default, request::RequestError> default_value() const;
  // What each element of `components` names as its combo.
  std::vector<std::optional<std::string_view>> components() const;

 private:
  void read(std::string_view inside);
  const Entry* find(std::string_view key) const;

  std::vector<Entry> entries_;  // as written; of equal keys the first one counts
};

// A default that was written as a text, such as "1 0.5 0".
Result<response::UniformValue, request::RequestError> convert_default_text(std::string_view text);

}  // namespace xlat::annotation
