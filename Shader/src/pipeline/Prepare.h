// The first half of a translation: every stage's active code, with the combos that are in force, and what its comments
// tell the host.
//
// A combo that the request leaves open may come from a texture that is bound, or from a default in a comment. So a
// stage is read twice: with all its branches, to find every setting, and then with those combos, for what is really
// compiled.
#pragma once

#include <string>
#include <vector>

#include "base/Diagnostic.h"
#include "base/Error.h"
#include "base/Result.h"
#include "documents/Request.h"
#include "documents/Response.h"
#include "documents/ShaderRequest.h"
#include "source/Source.h"

namespace xlat::prepare {

struct PreparedStage {
  request::StageKind kind = request::StageKind::Vertex;
  std::string text;
  diagnostic::Diagnostics diagnostics;
};

struct PreparedProgram {
  std::vector<PreparedStage> stages;   // in the order of the request; a geometry stage is part of the vertex stage
  std::vector<request::Combo> combos;  // all that the texts were made with
  response::Metadata metadata;         // without the active texture slots

  const PreparedStage& stage(request::StageKind kind) const;
};

// Reads every included file once. `define_glsl`: the shader's conditions see the macro GLSL.
Result<PreparedProgram, error::ShaderError> prepare_program(const request::ValidRequest& request,
                                                            source::IncludeSource& includes, bool define_glsl = false);

}  // namespace xlat::prepare
