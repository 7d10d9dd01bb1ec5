// The first half of the pipeline: from the request to legal texts.
#pragma once

#include "Prepare.h"
#include "base/Error.h"
#include "base/Result.h"
#include "documents/ShaderRequest.h"
#include "legalize/Legalize.h"
#include "source/Source.h"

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
