#include "Shader/CompileTranslatorShader.h"

#include <cstdint>
#include <exception>
#include <memory>
#include <stdexcept>
#include <utility>

#include "Shader/TranslatorDocuments.h"
#include "Shader/TranslatorRequestJson.h"
#include "xlat_shader.h"

namespace zadaradud::shader {
namespace {

using ScopedCompilerProgram = std::unique_ptr<XlatShaderProgram, decltype(&xlat_shader_program_free)>;

// Why the last compile failed when the translator itself found no fault.
thread_local std::string t_own_reason;

std::string Text(const char* text) { return text ? text : ""; }

void DeleteIncludeText(const std::uint8_t*, std::size_t, void* text) { delete static_cast<std::string*>(text); }

XlatShaderIncludeBuffer ServeInclude(const char* name, void* reader) {
  try {
    auto text = (*static_cast<const ShaderIncludeReader*>(reader))(name);
    if (!text) return {};
    auto* kept = new std::string(*std::move(text));
    return {reinterpret_cast<const std::uint8_t*>(kept->data()), kept->size(), DeleteIncludeText, kept};
  } catch (...) {  // the translator takes no exceptions: the file is not there
    return {};
  }
}

TranslatorShaderMetalStage ReadStage(const XlatShaderProgram* program, std::size_t index) {
  const std::string source = Text(xlat_shader_program_stage_msl_source(program, index));
  const int kind = xlat_shader_program_stage_kind(program, index);
  std::size_t words = 0;
  const std::uint32_t* spirv = xlat_shader_program_stage_spirv(program, index, &words);
  const bool usable =
      !source.empty() && words > 0 && (kind == 0 || kind == 1) && xlat_shader_program_stage_target(program, index) == 1;
  if (!usable) throw std::runtime_error("the compiler's result is not usable");

  TranslatorShaderMetalStage stage;
  ApplyTranslatorShaderMetalStageJson(Text(xlat_shader_program_stage_metal_json(program, index)), source,
                                      kind == 0 ? ShaderType::Vertex : ShaderType::Fragment, stage);
  stage.spirv.assign(spirv, spirv + words);
  return stage;
}

TranslatorShaderOutput ReadProgram(const XlatShaderProgram* program) {
  TranslatorShaderOutput output;
  for (std::size_t i = 0; i < xlat_shader_program_stage_count(program); ++i)
    output.stages.push_back(ReadStage(program, i));
  output.programKey = Text(xlat_shader_program_cache_key(program));
  output.diagnostics = Text(xlat_shader_program_diagnostics_json(program));
  output.reflection = Text(xlat_shader_program_reflection_json(program));
  output.metadata = Text(xlat_shader_program_metadata_json(program));
  ApplyTranslatorShaderReflectionJson(output.reflection, output);
  ApplyTranslatorShaderMetadataJson(output.metadata, output);
  return output;
}

}  // namespace

bool CompileTranslatorShaderProgram(const TranslatorShaderRequest& request, TranslatorShaderOutput& output,
                                    const ShaderIncludeReader& includes) {
  output = {};
  t_own_reason.clear();
  try {
    const std::string document = BuildTranslatorShaderRequestJson(request).dump();
    XlatShaderProgram* handle = nullptr;
    const int failed = xlat_shader_compile_program(document.c_str(), includes ? ServeInclude : nullptr,
                                                   const_cast<ShaderIncludeReader*>(&includes), &handle);
    const ScopedCompilerProgram program(handle, xlat_shader_program_free);
    if (failed || !program) return false;
    output = ReadProgram(program.get());
    return true;
  } catch (const std::exception& fault) {
    t_own_reason = fault.what();
    return false;
  }
}

std::string LastTranslatorShaderError() { return t_own_reason.empty() ? Text(xlat_shader_last_error()) : t_own_reason; }

std::string TranslatorShaderCacheIdentity() { return Text(xlat_shader_cache_identity()); }

}  // namespace zadaradud::shader
