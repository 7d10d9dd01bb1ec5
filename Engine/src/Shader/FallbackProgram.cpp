#include "Shader/FallbackProgram.h"

#include "Platform/Dispatch/Threads.h"
#include "Shader/CompileTranslatorShader.h"
#include "Shader/FallbackSources.h"
#include "Shader/ToSceneMetalStage.h"
#include "Utils/Log.h"

namespace zadaradud::shader {
namespace {

std::shared_ptr<const SceneMetalProgram> Build() {
  TranslatorShaderRequest request;
  request.shaderName = "dx11fallback";
  request.stages = {{ShaderType::Vertex, kFallbackVertexSource}, {ShaderType::Fragment, kFallbackFragmentSource}};
  TranslatorShaderOutput output;
  if (!CompileTranslatorShaderProgram(request, output)) {
    ZLOG_ERROR("the fallback shader could not be translated: %s", LastTranslatorShaderError().c_str());
    return nullptr;
  }
  auto program = std::make_shared<SceneMetalProgram>();
  program->stages = ToSceneMetalStages(output.stages);
  program->reflection = output.reflection;
  return program;
}

}  // namespace

std::shared_ptr<const SceneMetalProgram> FallbackMetalProgram() {
  static const std::shared_ptr<const SceneMetalProgram> program = Build();
  return program;
}

std::jthread WarmUpTranslator() {
  return std::jthread([] {
    dispatch::setThreadName("shader warm-up");
    FallbackMetalProgram();
  });
}

}  // namespace zadaradud::shader
