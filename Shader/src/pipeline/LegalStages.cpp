#include "pipeline/LegalStages.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "base/Names.h"
#include "source/Characters.h"

namespace xlat::pipeline {
namespace {

using legalize::error::LegalizeError;
using legalize::error::Limit;
using prepare::PreparedProgram;
using request::StageKind;

bool is_nonzero(std::string_view text) {
  text = characters::trim(text);
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  std::int64_t number = 0;
  const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), number);
  return failure == std::errc() && end == text.data() + text.size() && number != 0;
}

bool back_buffer_has_samples(const std::vector<request::Combo>& combos) {
  const auto combo =
      std::ranges::find_if(combos, [](const auto& c) { return names::same_ignoring_case(c.name, "BACKBUFFER_MS"); });
  return combo != combos.end() && is_nonzero(combo->value);
}

Result<legalize::LegalProgram, LegalizeError> legalize_program(const request::ValidRequest& request,
                                                               const PreparedProgram& prepared) {
  return legalize::legalize({.vertex = prepared.stage(StageKind::Vertex).text,
                             .fragment = prepared.stage(StageKind::Fragment).text,
                             .planar_slots = request.planar_slots(),
                             .single_sample_slots = request.single_sample_slots(),
                             .high_bindings = true,
                             .back_buffer_ms = back_buffer_has_samples(prepared.combos)});
}

std::optional<LegalStages> try_with_glsl(const request::ValidRequest& request, source::IncludeSource& includes,
                                         const PreparedProgram& first) {
  auto second = prepare::prepare_program(request, includes, true);
  if (!second || std::ranges::equal(first.stages, second->stages, {}, &prepare::PreparedStage::text,
                                    &prepare::PreparedStage::text))
    return std::nullopt;
  auto legal = legalize_program(request, *second);
  if (!legal) return std::nullopt;
  return LegalStages{*std::move(second), *std::move(legal)};
}

// The diagnostics point into the prepared text, which the author has never seen: it goes with them.
error::ShaderError failure(LegalizeError refusal, const PreparedProgram& prepared, const std::string& shader_name) {
  diagnostic::Diagnostics diagnostics = refusal.diagnostics();
  if (diagnostics.empty()) return std::move(refusal).into_shader_error();
  std::vector<error::FailedDiagnostic> failed;
  for (diagnostic::Diagnostic& diagnostic : diagnostics) {
    const auto stage = diagnostic.stage;
    if (!diagnostic.origin)
      diagnostic.origin = "preprocessed " + std::string(stage ? request::stage_word(*stage) : "stage") + " source";
    failed.push_back({std::move(diagnostic), stage ? std::optional(prepared.stage(*stage).text) : std::nullopt});
  }
  return error::ShaderError::source_failure(shader_name, std::move(failed));
}

}  // namespace

Result<LegalStages, error::ShaderError> make_legal_stages(const request::ValidRequest& request,
                                                          source::IncludeSource& includes) {
  auto prepared = prepare::prepare_program(request, includes);
  if (!prepared) return std::move(prepared.error());
  auto legal = legalize_program(request, *prepared);
  if (legal) return LegalStages{*std::move(prepared), *std::move(legal)};
  if (std::holds_alternative<Limit>(legal.error().kind))
    if (auto second = try_with_glsl(request, includes, *prepared)) return *std::move(second);
  return failure(std::move(legal.error()), *prepared, request.shader_name);
}

}  // namespace xlat::pipeline
