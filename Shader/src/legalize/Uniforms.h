// What a member of the uniform block can be, and why a uniform could not become one.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "dialect/Ty.h"
#include "documents/Request.h"

namespace xlat::uniforms {

// Always a scalar, a vector or a matrix.
using UniformType = dialect::ty::Ty;

// The type that the word of a uniform's declaration names; nothing for one that no uniform can have.
std::optional<UniformType> parse_type(std::string_view word);

struct UnsupportedType {
  std::string type;
  bool operator==(const UnsupportedType&) const = default;
};
// An array whose size is no plain number.
struct UnresolvedArray {
  std::string suffix;  // with its brackets
  std::string member;
  request::StageKind stage;
  bool operator==(const UnresolvedArray&) const = default;
};
// Two declarations of one uniform that no single member can serve.
struct Conflict {
  std::string member;
  std::string existing;
  std::string added;
  bool operator==(const Conflict&) const = default;
};

struct UniformError {
  std::variant<UnsupportedType, UnresolvedArray, Conflict> kind;

  std::string text() const;

  bool operator==(const UniformError&) const = default;
};

}  // namespace xlat::uniforms
