// Where a shader's included files come from.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Shader/CompileTranslatorShader.h"

namespace zadaradud {

namespace fs {
class VFS;
}

// What one compile reads from and writes to. Its maker owns all three; each may be null.
struct TranslatorCompileEnv {
  const fs::VFS* vfs = nullptr;                        // holds the included files, and the cache
  const shader::ShaderIncludeTexts* replay = nullptr;  // the included files instead, as an earlier compile read them
  shader::ShaderIncludeTexts* record = nullptr;        // gets every include that was read, or looked for in vain
};

std::optional<std::string> ReadInclude(const TranslatorCompileEnv& env, std::string_view name);

}  // namespace zadaradud
