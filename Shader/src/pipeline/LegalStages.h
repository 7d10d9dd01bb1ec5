// The first half of the pipeline: from the request to legal texts.
#pragma once

#include "Error.h"
#include "Prepare.h"
#include "Result.h"
#include "ShaderRequest.h"
#include "Source.h"
#include "legalize/Legalize.h"

namespace xlat::pipeline {

struct LegalStages {
  prepare::PreparedProgram prepared;
  legalize::LegalProgram legal;
};

// A program with more varyings than a GPU can carry gets a second chance: some shaders declare fewer when they see the
// macro GLSL. If that does not help, the first refusal is the one that the author reads.
Result<LegalStages, error::ShaderError> make_legal_stages(const request::ValidRequest& request,
                                                          source::IncludeSource& includes);

}  // namespace xlat::pipeline
