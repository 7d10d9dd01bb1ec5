// Converts calls that read textures.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class TextureCalls {
 public:
  explicit TextureCalls(State& state) : state_(state) {}

  // A call of GLSL's texture function `name`, with a coordinate as wide as the sampler wants it.
  T texture_call(std::string_view name, std::vector<T> args, ast::Span at);
  // One texel without filtering: `args` are the sampler, a coordinate from 0 to 1, and the size of the texture.
  T texel_fetch_call(std::vector<T> args, ast::Span at);

 private:
  State& state_;
};

// A coordinate cut to this width; a narrower one is never widened.
ast::Expr coordinate(T value, std::uint8_t width);

}  // namespace xlat::dialect::convert
