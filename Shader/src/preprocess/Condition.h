// Decides the expression of an #if or #elif. It knows decimal integers, macro names, `!`, `&&`, `||`, comparisons and
// parentheses; `defined` is an ordinary name.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "base/Result.h"
#include "preprocess/MacroTable.h"

namespace xlat::preprocess::expr {

// Whether the condition holds, or why it is none.
Result<bool, std::string> evaluate(std::string_view text, const MacroTable& macros);

// The first character, in backticks, that shows the text to test values known only at run time: a member, an index, a
// list of arguments. Asked after `evaluate` failed.
std::optional<std::string> runtime_token(std::string_view text);

// The number that the whole text is, such as `-2` or `0.5`.
std::optional<std::variant<std::int64_t, double>> plain_number(std::string_view text);

}  // namespace xlat::preprocess::expr
