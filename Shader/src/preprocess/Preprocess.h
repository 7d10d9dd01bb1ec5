// The first pass over a stage: it brings in the included files and drops the branches whose conditions fail. Macros in
// code stay as they are, and so do #define and #undef lines, for the token macro expander that comes later.
//
// Called by the preparation of a program, twice per stage: first with `keep_inactive`, to find every setting that the
// stage offers, then without.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "base/Diagnostic.h"
#include "base/Result.h"
#include "documents/Request.h"
#include "preprocess/MacroFacts.h"
#include "preprocess/PreprocessError.h"
#include "source/Source.h"

namespace xlat::preprocess {

struct StageOutput {
  std::string text;  // every line ends with a line feed
  MacroFacts facts;
  diagnostic::Diagnostics diagnostics;  // warnings
};

struct Options {
  bool keep_inactive = false;  // also write the lines of inactive branches, and the conditionals themselves
  bool define_glsl = false;    // conditions see the macro GLSL
};

Result<StageOutput, PreprocessError> preprocess_stage_with(request::StageKind stage, std::string_view source,
                                                           std::span<const request::Combo> combos,
                                                           source::IncludeSource& includes, Options options = {});

}  // namespace xlat::preprocess
