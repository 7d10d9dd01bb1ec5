#include "pipeline/Pipeline.h"

#include <stdexcept>
#include <string>
#include <vector>

#include "SideBySide/SideBySide.h"
#include "backend/ShaderLanguage.h"
#include "base/Json.h"
#include "documents/TestRequest.h"
#include "pipeline/TestExampleShaders.h"
#include "xlat_shader.h"

namespace xlat::pipeline {
namespace {

using request::StageKind;

struct Legal {
  StageKind kind;
  std::string text;
  std::vector<language::MetalSlot> slots;
};

std::string document(const std::string& name, const std::vector<request::Stage>& stages,
                     const std::vector<request::Combo>& combos) {
  return json::object(
      {{"shader_name", json::string(name)},
       {"stages", json::array(stages,
                              [](const auto& stage) {
                                return json::object({{"kind", json::string(stage_word(stage.kind))},
                                                     {"source", json::string(stage.source)}});
                              })},
       {"combos", json::array(combos, [](const auto& combo) {
          return json::object({{"name", json::string(combo.name)}, {"value", json::string(combo.value)}});
        })}});
}

// The files as a host has them: in memory.
struct Files {
  TextMap<std::string> texts;

  static XlatShaderIncludeBuffer include(const char* name, void* files) {
    auto& texts = static_cast<Files*>(files)->texts;
    auto [file, is_new] = texts.try_emplace(name);
    if (is_new) file->second = **ExampleFiles().read(name);
    return {reinterpret_cast<const uint8_t*>(file->second.data()), file->second.size(), nullptr, nullptr};
  }
};

// The example shaders, from the request document to the finished program, against the shader-language library alone on
// the same legal texts.
SIDE_BY_SIDE("translate") {
  ExampleFiles sources;
  Files files;
  std::vector<std::string> documents;
  std::vector<Legal> legal;
  for (const ExampleShader& example : example_shaders()) {
    const auto request = valid(program_request(sources.text(example.name, StageKind::Vertex),
                                               sources.text(example.name, StageKind::Fragment), example.combos));
    documents.push_back(document(example.name, request.stages, request.combos));
    const auto program = compile(request, sources);
    if (!program) throw std::runtime_error(program.error().text());
    for (const ProgramStage& stage : program->stages) {
      legal.push_back({stage.payload.kind, stage.legal_text, {}});
      for (const auto& binding : stage.payload.bindings)
        legal.back().slots.push_back({binding.set, binding.binding, binding.slot});
    }
  }
  side_by_side::compare(
      [&] {
        for (const std::string& request : documents) {
          XlatShaderProgram* program = nullptr;
          if (xlat_shader_compile_program(request.c_str(), Files::include, &files, &program) != 0)
            throw std::runtime_error(xlat_shader_last_error());
          xlat_shader_program_free(program);
        }
      },
      [&] {
        for (const Legal& stage : legal) {
          const auto compiled = language::compile(stage.kind, stage.text);
          side_by_side::keep(language::validate(compiled.spirv));
          side_by_side::keep(language::write_metal(stage.kind, compiled.spirv, stage.slots));
        }
      },
      31);
}

}  // namespace
}  // namespace xlat::pipeline
