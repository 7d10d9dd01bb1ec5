// Reads one `#` line of a shader. Used by the preprocessor and by the item scanner, so that both see the same thing.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace xlat::preprocess {

struct DirectiveLine {
  std::string name;
  std::string args;        // without the line comment, trimmed
  std::string normalized;  // the line itself, without the white space around it and behind its `#`
};

// The line must hold a `#` behind white space; continuation lines may follow, each after a backslash.
DirectiveLine parse_directive(std::string_view line);

// The name alone, as a view of the line.
std::string_view directive_name(std::string_view line);

struct Definition {
  std::string name;
  std::string body;
  bool function_like = false;
  bool operator==(const Definition&) const = default;
};

// What the arguments of a #define say, or nothing when they define nothing.
std::optional<Definition> parse_define(std::string_view args);

// The path of an #include's arguments, with slashes for its backslashes, or nothing when they hold no path.
std::optional<std::string> parse_include(std::string_view args);

}  // namespace xlat::preprocess
