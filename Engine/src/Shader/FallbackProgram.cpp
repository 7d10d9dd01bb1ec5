#include "Shader/FallbackProgram.h"

#include "Platform/Dispatch/Threads.h"
#include "Shader/CompileTranslatorShader.h"
#include "Shader/ToSceneMetalStage.h"
#include "Utils/Log.h"

namespace zadaradud::shader {
namespace {

constexpr const char* kVertexSource = R"(uniform mat4 g_ModelViewProjectionMatrix;
attribute vec3 a_Position;
void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
}
)";

constexpr const char* kFragmentSource = R"(void main() {
	gl_FragColor = vec4(0.5, 0.0, 0.0, 1.0);
}
)";

std::shared_ptr<const SceneMetalProgram> Build() {
  TranslatorShaderRequest request;
  request.shaderName = "dx11fallback";
  request.stages = {{ShaderType::Vertex, kVertexSource}, {ShaderType::Fragment, kFragmentSource}};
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
