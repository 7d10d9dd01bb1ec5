#include "preprocess/PreprocessError.h"

#include "base/Text.h"

namespace xlat::preprocess {

std::string PreprocessError::text() const {
  if (const auto* include = std::get_if<include::IncludeError>(&kind)) return include->text();
  const auto& failure = std::get<SyntaxFailure>(kind);
  const std::string file =
      failure.path ? "include " + *failure.path : "stage " + std::string(request::stage_name(failure.stage));
  return text::sanitize(file + " line " + std::to_string(failure.line) + ": " + failure.message);
}

error::ShaderError PreprocessError::into_shader_error(std::string shader_name) const {
  if (const auto* include = std::get_if<include::IncludeError>(&kind)) return {*include};
  const auto& failure = std::get<SyntaxFailure>(kind);
  diagnostic::Diagnostic diagnostic{.stage = failure.stage,
                                    .pass = failure.pass,
                                    .span = diagnostic::span_between(failure.start, failure.end),
                                    .message = failure.message};
  if (failure.path) diagnostic.origin = "include " + *failure.path;
  return error::ShaderError::source_failure(std::move(shader_name), {{std::move(diagnostic), failure.source}});
}

}  // namespace xlat::preprocess
