// Which paths an #include may name, and why reading one failed.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace xlat::include {

enum class InvalidPathClass : std::uint8_t { Empty, ContainsNul, Absolute, DrivePrefix, ParentComponent };

std::string_view class_text(InvalidPathClass path_class);

// Nothing for a path that stays inside the shader's files. Backslashes are no separators here: turn them first.
std::optional<InvalidPathClass> check_include_path(std::string_view path);

struct NotFound {
  bool operator==(const NotFound&) const = default;
};
// The provider gave no data but claimed this many bytes.
struct NullWithLength {
  std::uint64_t length = 0;
  bool operator==(const NullWithLength&) const = default;
};
struct InvalidUtf8 {
  bool operator==(const InvalidUtf8&) const = default;
};
struct InvalidPath {
  InvalidPathClass path_class;
  bool operator==(const InvalidPath&) const = default;
};
using IncludeErrorKind = std::variant<NotFound, NullWithLength, InvalidUtf8, InvalidPath>;

struct IncludeError {
  std::string path;  // as it was asked for
  IncludeErrorKind kind;

  std::string text() const;
  bool operator==(const IncludeError&) const = default;
};

}  // namespace xlat::include
