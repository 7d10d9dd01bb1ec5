// The document that asks the translator for a program.
#pragma once

#include <nlohmann/json.hpp>

#include "Shader/TranslatorShader.h"

namespace zadaradud::shader {

// Throws a std::runtime_error for a stage that is neither a vertex nor a fragment stage.
nlohmann::json BuildTranslatorShaderRequestJson(const TranslatorShaderRequest& request);

}  // namespace zadaradud::shader
