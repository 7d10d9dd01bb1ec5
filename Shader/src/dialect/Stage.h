// The way of one stage through the dialect: preprocessed text to a syntax tree, and that tree to GLSL 450. Legalization
// calls the first for every stage of a program, looks at the trees together, and then calls the second for each.
// Any thread; nothing is kept between calls.
#pragma once

#include <string>
#include <string_view>

#include "base/Diagnostic.h"
#include "base/Result.h"
#include "dialect/Ast.h"
#include "dialect/convert/Names.h"
#include "documents/Request.h"

namespace xlat::dialect {

struct ParsedStage {
  ast::Module module;
  convert::Identifiers identifiers;  // those that the converter must not use again
};

struct ConvertedStage {
  std::string glsl;  // a whole GLSL 450 text, as printed from `module`
  ast::Module module;
  convert::Renames renames;  // printed name to the shader's own name, where GLSL has that one for itself
};

// Applies the stage's macros and parses it. Stops at the first failure, which is then the only diagnostic.
Result<ParsedStage, diagnostic::Diagnostics> parse_stage(request::StageKind stage, std::string_view source);

// `back_buffer_ms`: the back buffer has several samples per pixel. `accept_glsl`: don't refuse what GLSL has and the
// dialect lacks. Reports everything that it refuses.
Result<ConvertedStage, diagnostic::Diagnostics> convert_parsed(request::StageKind stage, ParsedStage parsed,
                                                               bool back_buffer_ms, bool accept_glsl);

}  // namespace xlat::dialect
