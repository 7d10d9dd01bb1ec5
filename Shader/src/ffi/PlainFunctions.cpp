// The functions of xlat_shader.h. No exception leaves them.
#include <cstdint>
#include <exception>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/Diagnostic.h"
#include "base/Error.h"
#include "documents/Identity.h"
#include "documents/ShaderRequest.h"
#include "ffi/CallbackSource.h"
#include "ffi/LastError.h"
#include "pipeline/Pipeline.h"
#include "xlat_shader.h"

struct XlatShaderProgram {
  struct Stage {
    std::string msl_source;
    std::string metal_json;
    std::vector<std::uint32_t> spirv;
    xlat::request::StageKind kind;
  };

  std::vector<Stage> stages;
  std::string metadata_json;
  std::string reflection_json;
  std::string diagnostics_json;
  std::string cache_key;
};

namespace xlat::ffi {
namespace {

using NewProgram = std::unique_ptr<XlatShaderProgram>;

Result<NewProgram, error::ShaderError> build_program(pipeline::CompiledProgram compiled) {
  auto metadata = compiled.metadata.to_json();
  if (!metadata) return std::move(metadata.error());
  auto program = std::make_unique<XlatShaderProgram>();
  for (auto& [payload, legal_text] : compiled.stages)
    program->stages.push_back(
        {c_string(std::move(payload.msl_source)), c_string(payload.to_json()), std::move(payload.spirv), payload.kind});
  program->metadata_json = c_string(*std::move(metadata));
  program->reflection_json = c_string(compiled.reflection.to_json());
  program->diagnostics_json = c_string(diagnostic::diagnostics_json(compiled.diagnostics));
  program->cache_key = std::move(compiled.cache_key);
  return program;
}

Result<NewProgram, error::ShaderError> compile(const char* request_json, CallbackSource includes) {
  const auto request = request::parse_request(request_json);
  if (!request) return request.error().into_shader_error();
  auto compiled = pipeline::compile(*request, includes);
  if (!compiled) return std::move(compiled.error());
  return build_program(*std::move(compiled));
}

// Whatever goes wrong inside becomes an error like any other.
Result<NewProgram, error::ShaderError> contained_compile(const char* request_json, CallbackSource includes) {
  try {
    return compile(request_json, includes);
  } catch (...) {
    return error::ShaderError::from_panic(std::current_exception());
  }
}

const XlatShaderProgram::Stage* stage_at(const XlatShaderProgram* program, std::size_t index) {
  return program && index < program->stages.size() ? &program->stages[index] : nullptr;
}

}  // namespace
}  // namespace xlat::ffi

using xlat::ffi::stage_at;

int32_t xlat_shader_compile_program(const char* request_json, XlatShaderIncludeCallback include, void* user_data,
                                    XlatShaderProgram** out) {
  const auto fail = [](std::string reason) {
    xlat::ffi::set_last_error(std::move(reason));
    return 1;
  };
  if (out) *out = nullptr;
  if (!request_json) return fail("compile request failed: the request pointer is null");
  if (!out) return fail("compile request failed: the out program pointer is null");
  auto program = xlat::ffi::contained_compile(request_json, {include, user_data});
  if (!program) return fail(program.error().text());
  xlat::ffi::set_last_error(xlat::ffi::kNoError);
  *out = program->release();
  return 0;
}

void xlat_shader_program_free(XlatShaderProgram* program) { delete program; }

const char* xlat_shader_last_error(void) { return xlat::ffi::last_error(); }

const char* xlat_shader_cache_identity(void) { return xlat::identity::compiler_identity().c_str(); }

const char* xlat_shader_program_cache_key(const XlatShaderProgram* program) {
  return program ? program->cache_key.c_str() : "";
}

const char* xlat_shader_program_metadata_json(const XlatShaderProgram* program) {
  return program ? program->metadata_json.c_str() : "{}";
}

const char* xlat_shader_program_reflection_json(const XlatShaderProgram* program) {
  return program ? program->reflection_json.c_str() : "{}";
}

const char* xlat_shader_program_diagnostics_json(const XlatShaderProgram* program) {
  return program ? program->diagnostics_json.c_str() : "[]";
}

size_t xlat_shader_program_stage_count(const XlatShaderProgram* program) {
  return program ? program->stages.size() : 0;
}

int32_t xlat_shader_program_stage_kind(const XlatShaderProgram* program, size_t stage) {
  const auto* found = stage_at(program, stage);
  return found ? static_cast<int32_t>(found->kind) : -1;
}

int32_t xlat_shader_program_stage_target(const XlatShaderProgram* program, size_t stage) {
  return stage_at(program, stage) ? 1 : -1;
}

const char* xlat_shader_program_stage_msl_source(const XlatShaderProgram* program, size_t stage) {
  const auto* found = stage_at(program, stage);
  return found ? found->msl_source.c_str() : "";
}

const char* xlat_shader_program_stage_metal_json(const XlatShaderProgram* program, size_t stage) {
  const auto* found = stage_at(program, stage);
  return found ? found->metal_json.c_str() : "{}";
}

const uint32_t* xlat_shader_program_stage_spirv(const XlatShaderProgram* program, size_t stage, size_t* word_count) {
  const auto* found = stage_at(program, stage);
  if (word_count) *word_count = found ? found->spirv.size() : 0;
  return found ? found->spirv.data() : nullptr;
}
