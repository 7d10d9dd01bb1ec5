// The whole translation of a program, from a valid request to the texts and documents that the host gets. The plain
// functions are its only caller; it runs on their thread and keeps nothing between two programs.
#pragma once

#include <string>
#include <vector>

#include "backend/MslBackend.h"
#include "base/Diagnostic.h"
#include "base/Error.h"
#include "base/Result.h"
#include "documents/Reflection.h"
#include "documents/Response.h"
#include "documents/ShaderRequest.h"
#include "reflect/ModuleReflector.h"
#include "source/Source.h"

namespace xlat::pipeline {

struct ProgramStage {
  response::StagePayload payload;
  std::string legal_text;
};

struct CompiledProgram {
  std::vector<ProgramStage> stages;  // in the order of the request
  reflection::Reflection reflection;
  response::Metadata metadata;
  diagnostic::Diagnostics diagnostics;
  std::string cache_key;
};

// The two ends that can be exchanged; both must outlive the call.
struct Pipeline {
  const backend::StageCompiler& back_end;
  const reflect::StageReflector& reflector;

  Result<CompiledProgram, error::ShaderError> compile(const request::ValidRequest& request,
                                                      source::IncludeSource& includes) const;
};

// With the Metal back end and the reflection of its modules.
Result<CompiledProgram, error::ShaderError> compile(const request::ValidRequest& request,
                                                    source::IncludeSource& includes);

}  // namespace xlat::pipeline
