// Applies the #define and #undef lines of a stage to its tokens. What comes out is ordinary code for the parser.
//
// It knows neither `#` nor `##`, predefines nothing, and leaves conditionals alone: the preprocessor has decided them.
// Called between lexer and parser, for a stage and for the small texts that the converter writes. Any thread.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "base/Result.h"
#include "source/Lexer.h"

namespace xlat::dialect::expand {

struct Expansion {
  // Tokens from a macro's body carry the place of the name that was replaced.
  std::vector<lexer::Token> tokens;
  // Macro bodies written over several lines, which tokens may point into besides the text that was lexed.
  std::vector<std::unique_ptr<const std::string>> joined_bodies;
};

struct ExpandFailure {
  std::string message;
  std::uint32_t start = 0;  // bytes of the stage's text
  std::uint32_t end = 0;
};

Result<Expansion, ExpandFailure> expand(std::span<const lexer::Token> tokens);

}  // namespace xlat::dialect::expand
