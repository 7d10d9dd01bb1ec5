// Small GLSL functions that a converted stage calls and nobody wrote: for constructs of the dialect that GLSL has no
// single counterpart for. The conversions ask for them; module conversion inserts them before the first function.
#pragma once

#include <compare>
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "dialect/Ast.h"
#include "dialect/Ty.h"

namespace xlat::dialect::convert {

// The order of the alternatives, and of their fields, is the order in the output.
namespace HelperKind {
// `{prefix}clip(v)` discards the fragment when a component is negative.
struct Clip {
  std::uint8_t width;  // 1 is a float
  auto operator<=>(const Clip&) const = default;
};
// `{prefix}modf_{columns}_{rows}_{kind}(x, integral)`, with an output of any kind of number.
struct Modf {
  std::uint8_t columns;  // 0 when it is no matrix
  std::uint8_t rows;     // then the width of the vector, 1 for a scalar
  ty::ScalarKind kind;   // of the output
  std::string name(std::string_view prefix) const;
  auto operator<=>(const Modf&) const = default;
};
// The two forms of `PerformLighting_V1`, for a shader that calls it and doesn't define it.
struct Lighting {
  auto operator<=>(const Lighting&) const = default;
};
// `{prefix}fmod(x, y)`, the remainder with the sign of x, which GLSL's `%` and `mod` don't give: an instruction of its
// own in SPIR-V. Its declaration needs the extension GL_EXT_spirv_intrinsics, whose `#extension` line comes with it.
struct Remainder {
  std::uint8_t width;  // 1 is a float
  auto operator<=>(const Remainder&) const = default;
};
}  // namespace HelperKind

class Helpers {
 public:
  using Kind = std::variant<HelperKind::Clip, HelperKind::Modf, HelperKind::Lighting, HelperKind::Remainder>;

  void need(Kind kind) { needed_.insert(kind); }

  // All that were asked for, each once, ready for the output: they are not converted again.
  std::vector<ast::Item> items(std::string_view prefix) const;

 private:
  std::set<Kind> needed_;
};

}  // namespace xlat::dialect::convert
