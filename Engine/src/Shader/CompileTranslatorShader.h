// The engine's only way into the shader translator. Any thread may compile, several at once.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "Shader/TranslatorShader.h"

namespace zadaradud::shader {

// The text of an included file, or nothing when there is none.
using ShaderIncludeReader = std::function<std::optional<std::string>(std::string_view name)>;

// Included files as a compile found them, by the name that the shader gives.
using ShaderIncludeTexts = std::map<std::string, std::optional<std::string>, std::less<>>;

// True when `output` holds a program that can be drawn with. Otherwise it is empty, and the function below says why.
bool CompileTranslatorShaderProgram(const TranslatorShaderRequest& request, TranslatorShaderOutput& output,
                                    const ShaderIncludeReader& includes = {});

// Why this thread's last compile failed.
std::string LastTranslatorShaderError();

// Names the translator's build: a program of another one must not be used any more.
std::string TranslatorShaderCacheIdentity();

}  // namespace zadaradud::shader
