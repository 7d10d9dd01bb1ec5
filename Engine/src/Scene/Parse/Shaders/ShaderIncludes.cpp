#include "Scene/Parse/Shaders/ShaderIncludes.h"

#include "Scene/Parse/Shaders/ShaderTexts.h"

namespace zadaradud {

std::optional<std::string> ReadInclude(const TranslatorCompileEnv& env, std::string_view name) {
  if (env.replay) {
    const auto kept = env.replay->find(name);
    return kept == env.replay->end() ? std::nullopt : kept->second;
  }
  if (!env.vfs) return std::nullopt;
  if (auto text = ReadShaderText(*env.vfs, "/assets/shaders/" + std::string(name))) return text;
  if (name.starts_with("/assets/")) return ReadShaderText(*env.vfs, name);
  return std::nullopt;
}

}  // namespace zadaradud
