// The first pass over a stage: it brings in the included files and drops the branches whose conditions fail. Macros in
// code stay as they are, and so do #define and #undef lines, for the token macro expander that comes later.
//
// Called by the preparation of a program, twice per stage as a rule: first with `keep_inactive`, to find every setting
// that the stage offers, then without.
#pragma once

#include <cstddef>
#include <optional>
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
  // Why a condition is none, for the first such; it counted as false. While combos are still being looked for, one that
  // it names may turn up later; who wants to keep the text refuses it.
  std::optional<PreprocessError> unjudged;
};

// What was found wrong with the text of a stage when it was parsed.
struct Fault {
  std::size_t at = 0;  // byte of that text
  std::string_view message;
};

struct Options {
  bool keep_inactive = false;  // also write the lines of inactive branches, and the conditionals themselves
  bool define_glsl = false;    // conditions see the macro GLSL
  // Fail with it, where the author wrote what became that byte. All else must be as when the text was made.
  std::optional<Fault> fault;
};

Result<StageOutput, PreprocessError> preprocess_stage_with(request::StageKind stage, std::string_view source,
                                                           std::span<const request::Combo> combos,
                                                           source::IncludeSource& includes, Options options = {});

}  // namespace xlat::preprocess
