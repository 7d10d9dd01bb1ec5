#include "pipeline/Pipeline.h"

#include <utility>

#include "documents/CacheKey.h"
#include "documents/Identity.h"
#include "pipeline/HostNames.h"
#include "pipeline/LegalStages.h"

namespace xlat::pipeline {
namespace {

using request::StageKind;

reflect::InputNames input_names(const legalize::ProgramLayout& layout) {
  std::vector<std::pair<std::string, std::string>> names;
  for (const auto& input : layout.inputs) names.emplace_back(input.declared, input.name);
  return reflect::InputNames::from_pairs(names);
}

legalize::stage::LegalStage& legal_stage(legalize::LegalProgram& program, StageKind kind) {
  auto& stage = kind == StageKind::Vertex ? program.vertex : program.fragment;
  error::expect(stage.has_value(), "both stages are legalized");
  return *stage;
}

void append(diagnostic::Diagnostics& all, const diagnostic::Diagnostics& more) {
  all.insert(all.end(), more.begin(), more.end());
}

error::ShaderError merge_failure(const reflection::ReflectionError& error) {
  if (error.is_conflicting_block) return request::RequestError::invalid(error.message).into_shader_error();
  return {error::Reflection{error.message}};
}

}  // namespace

Result<CompiledProgram, error::ShaderError> Pipeline::compile(const request::ValidRequest& request,
                                                              source::IncludeSource& includes) const {
  auto stages = make_legal_stages(request, includes);
  if (!stages) return std::move(stages.error());
  auto& [prepared, legal_program] = *stages;
  const reflect::InputNames names = input_names(legal_program.layout);

  CompiledProgram program;
  std::vector<reflection::Reflection> reflections;
  std::vector<cache_key::StageKeyInput> key_inputs;
  for (const request::Stage& requested : request.stages) {
    const StageKind kind = requested.kind;
    const legalize::stage::LegalStage& legal = legal_stage(legal_program, kind);
    auto translated = back_end.compile(kind, {kind, legal.text});
    if (!translated) return translated.error().named(request.shader_name);
    auto reflected = reflector.reflect(kind, *translated, names);
    if (!reflected) return reflected.error().named(request.shader_name);
    correct_element_counts(*reflected, legal_program.layout);
    restore_uniform_names(*reflected, legal.member_names);

    const prepare::PreparedStage& source = prepared.stage(kind);
    append(program.diagnostics, source.diagnostics);
    append(program.diagnostics, legal.diagnostics);
    append(program.diagnostics, translated->diagnostics);
    key_inputs.push_back({kind, source.text, legal.text});
    reflections.push_back(*std::move(reflected));
    program.stages.push_back({std::move(translated->payload), legal.text});
  }

  auto merged = reflection::Reflection::merge(reflections);
  if (!merged) return merge_failure(merged.error());
  program.reflection = *std::move(merged);
  program.metadata = std::move(prepared.metadata);
  program.metadata.active_texture_slots = program.reflection.active_texture_slots;
  program.cache_key = cache_key::program_key(identity::compiler_identity(), request, prepared.combos, key_inputs);
  return program;
}

Result<CompiledProgram, error::ShaderError> compile(const request::ValidRequest& request,
                                                    source::IncludeSource& includes) {
  return Pipeline{backend::MslBackend(), reflect::ModuleReflector()}.compile(request, includes);
}

}  // namespace xlat::pipeline
