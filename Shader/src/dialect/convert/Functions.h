// Converts one function, and records its signature for the calls that follow.
#pragma once

#include <cstdint>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

class Functions {
 public:
  explicit Functions(Converter& converter) : c_(converter) {}

  // Converts it where it stands. False for one with array or sampler parameters: that is moved to State::specials, and
  // its calls bring copies.
  bool convert(ast::Function& function);

 private:
  // The index of the signature in State::functions; a new one is added.
  std::uint32_t record(FnInfo&& info, ast::Span at);
  void convert_definition(ast::Function& function, const std::vector<ParamInfo>& params, const ty::Ty& ret);

  Converter& c_;
};

}  // namespace xlat::dialect::convert
