// Converts calls of the shader's own functions: chooses among overloads and coerces the arguments.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "dialect/convert/State.h"

namespace xlat::dialect::convert {

class Converter;

// What a call of an overloaded name means.
struct Overload {
  std::uint32_t function = 0;                      // index into State::functions
  std::vector<std::optional<std::uint8_t>> costs;  // of converting each argument; absent where it can't be
};
struct Ambiguous {
  ty::Ty ret;  // what all candidates return, else unknown
};
using Choice = std::variant<std::monostate, Overload, Ambiguous>;

class UserCalls {
 public:
  explicit UserCalls(Converter& converter) : c_(converter) {}

  // Chooses among the functions of this source name that take so many arguments.
  Choice pick_user(std::string_view name, const std::vector<T>& args) const;

  // Calls the chosen function, or its copy for the arrays and samplers that it is given.
  T call(std::uint32_t function, std::vector<T> args, ast::Span at);

  // The arguments as the function's parameters want them, without those at `dropped` (ascending). Outputs pass
  // unchanged and are noted as written.
  std::vector<ast::Expr> arguments(std::uint32_t function, std::vector<T> args,
                                   const std::vector<std::size_t>& dropped);

  // How a function of the shader is printed; the name itself when there is none.
  std::string user_emit_name(std::string_view name) const;

 private:
  Converter& c_;
};

// What it costs to pass an argument of one type for a parameter of another; nothing when it can't be done.
std::optional<std::uint8_t> arg_cost(const ty::Ty& arg, const ty::Ty& param);

}  // namespace xlat::dialect::convert
