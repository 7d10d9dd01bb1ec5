#include "legalize/LegalizeError.h"

#include <utility>

namespace xlat::legalize::error {
namespace {

using dialect::ast::Overloaded;

diagnostic::Diagnostic payload(request::StageKind stage, dialect::ast::Span span, std::string message) {
  return {.stage = stage,
          .pass = diagnostic::Pass::Codegen,
          .span = diagnostic::span_between(span.start, span.end),
          .message = std::move(message),
          .generated_source_path = {},
          .origin = {}};
}

}  // namespace

LegalizeError LegalizeError::stage_local(request::StageKind stage, dialect::ast::Span span, std::string message) {
  return {StageLocal{payload(stage, span, std::move(message))}};
}

LegalizeError LegalizeError::cross_stage(request::StageKind stage, dialect::ast::Span span, std::string message) {
  return {CrossStage{payload(stage, span, std::move(message)).in_origin("cross-stage interface check")}};
}

std::string LegalizeError::message() const {
  return std::visit(Overloaded{
                        [](const StageLocal& e) { return e.diagnostic.message; },
                        [](const CrossStage& e) { return e.diagnostic.message; },
                        [](const Uniform& e) { return e.text(); },
                        [](const Diagnostics& e) { return e.list.empty() ? std::string() : e.list.front().message; },
                        [](const auto& e) { return e.message; },
                    },
                    kind);
}

diagnostic::Diagnostics LegalizeError::diagnostics() const {
  if (auto* local = std::get_if<StageLocal>(&kind)) return {local->diagnostic};
  if (auto* cross = std::get_if<CrossStage>(&kind)) return {cross->diagnostic};
  if (auto* several = std::get_if<Diagnostics>(&kind)) return several->list;
  return {};
}

xlat::error::ShaderError LegalizeError::into_shader_error() && {
  if (auto* uniform = std::get_if<Uniform>(&kind)) return {xlat::error::Uniform{uniform->text()}};
  if (std::holds_alternative<Request>(kind) || std::holds_alternative<Limit>(kind))
    return {xlat::error::Request{"invalid shader request: " + message()}};
  xlat::error::Failed failed;
  for (diagnostic::Diagnostic& each : diagnostics()) failed.diagnostics.push_back({std::move(each), {}});
  return {std::move(failed)};
}

}  // namespace xlat::legalize::error
