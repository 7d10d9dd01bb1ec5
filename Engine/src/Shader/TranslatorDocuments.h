// What the translator says of a program, read from its documents. Each function throws a std::exception when a document
// is no JSON, lacks what it must have, or has it in another type.
#pragma once

#include <string>

#include "Shader/TranslatorShader.h"

namespace zadaradud::shader {

// Fills a stage from its description and its Metal text.
void ApplyTranslatorShaderMetalStageJson(const std::string& document, std::string source, ShaderType kind,
                                         TranslatorShaderMetalStage& stage);

// Adds combos, aliases, default values, default textures and the slots that are sampled. All of it or nothing.
void ApplyTranslatorShaderMetadataJson(const std::string& document, TranslatorShaderOutput& output);

// Adds the slots that are sampled.
void ApplyTranslatorShaderReflectionJson(const std::string& document, TranslatorShaderOutput& output);

}  // namespace zadaradud::shader
