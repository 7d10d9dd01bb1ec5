#include "source/Include.h"

#include <algorithm>

#include "base/Text.h"
#include "source/Characters.h"

namespace xlat::include {

std::string_view class_text(InvalidPathClass path_class) {
  switch (path_class) {
    case InvalidPathClass::Empty:
      return "the path is empty";
    case InvalidPathClass::ContainsNul:
      return "the path contains a NUL character";
    case InvalidPathClass::Absolute:
      return "the path is absolute";
    case InvalidPathClass::DrivePrefix:
      return "the path starts with a drive prefix";
    case InvalidPathClass::ParentComponent:
      return "the path has a `..` component";
  }
  return "";
}

std::optional<InvalidPathClass> check_include_path(std::string_view path) {
  if (path.empty()) return InvalidPathClass::Empty;
  if (path.find('\0') != path.npos) return InvalidPathClass::ContainsNul;
  if (path.front() == '/') return InvalidPathClass::Absolute;
  if (path.size() >= 2 && characters::is_letter(path[0]) && path[1] == ':') return InvalidPathClass::DrivePrefix;
  for (std::size_t start = 0; start <= path.size();) {
    const std::size_t end = std::min(path.find('/', start), path.size());
    if (path.substr(start, end - start) == "..") return InvalidPathClass::ParentComponent;
    start = end + 1;
  }
  return std::nullopt;
}

std::string IncludeError::text() const {
  std::string shown = text::sanitize(path);
  std::ranges::replace(shown, '\n', ' ');
  if (std::holds_alternative<NotFound>(kind)) return "shader include not found: " + shown;
  if (const auto* null = std::get_if<NullWithLength>(&kind))
    return "shader source read failed for " + shown +
           ": the provider returned a null pointer with a non-zero length (" + std::to_string(null->length) + ")";
  if (std::holds_alternative<InvalidUtf8>(kind)) return "shader source utf-8 invalid for " + shown;
  return "#include path " + text::quote(path) +
         " is invalid: " + std::string(class_text(std::get<InvalidPath>(kind).path_class));
}

}  // namespace xlat::include
