// Reads the tokens of one stage, written in the dialect and free of macros, into a syntax tree.
//
// The parser is tolerant: an item or statement that it cannot read becomes raw text, which later stages print as it is.
// Hostile texts cost time in proportion to their length, and trees stay shallow enough to be walked recursively.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "base/Result.h"
#include "dialect/Ast.h"
#include "source/Lexer.h"

namespace xlat::dialect::parse {

struct ParseError {
  std::string message;
  std::uint32_t start = 0;  // bytes of the stage's text
  std::uint32_t end = 0;
};

// Fails only for unbalanced brackets, for a name of absurd length, and for an interface variable whose name is followed
// by anything but components (`varying vec2 v_Coord.xy;` is fine). The tree keeps no view of the tokens. Any thread.
Result<ast::Module, ParseError> parse(std::span<const lexer::Token> tokens);

}  // namespace xlat::dialect::parse
