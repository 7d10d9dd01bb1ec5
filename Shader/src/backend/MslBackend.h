// Turns a stage in legal GLSL 450 into what the host and the GPU layer need of it: Metal text with dense slots, and the
// same code as SPIR-V.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "backend/Module.h"
#include "base/Diagnostic.h"
#include "base/Error.h"
#include "base/Result.h"
#include "documents/Request.h"
#include "documents/Response.h"

namespace xlat::backend {

struct LegalSource {
  request::StageKind kind;
  std::string_view text;
};

struct StageTranslation {
  response::StagePayload payload;
  moduleir::Module module;  // as compiled, with the bindings of the legal text; the reflection reads it
  diagnostic::Diagnostics diagnostics;
};

using Translated = Result<StageTranslation, error::ShaderError>;

// The pipeline's view of a back end.
class StageCompiler {
 public:
  virtual ~StageCompiler() = default;
  virtual Translated compile(request::StageKind kind, const LegalSource& source) const = 0;
};

class MslBackend : public StageCompiler {
 public:
  Translated compile(request::StageKind kind, const LegalSource& source) const override;
};

Translated compile_glsl(request::StageKind kind, std::string_view text);

// The second half of compile_glsl: slots, checks, Metal text and SPIR-V for a compiled module.
Translated translate_module(request::StageKind kind, moduleir::Module module, std::string_view text);

// A failure that points into the legal text, which goes by the name generated/vertex.glsl or generated/fragment.glsl.
error::ShaderError failure(request::StageKind kind, diagnostic::Pass pass, std::string message,
                           std::optional<diagnostic::Span> span, std::string_view text);

}  // namespace xlat::backend
