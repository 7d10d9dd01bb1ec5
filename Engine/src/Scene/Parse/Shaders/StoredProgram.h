// A translated program as the caches keep it: in memory, and as one file of its own under "/cache".
//
// Threads and processes may read and write the same file at once. A reader finds the old program, the new one or none.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

#include "Scene/Parse/Shaders/ShaderIncludes.h"
#include "Shader/TranslatorShader.h"

namespace zadaradud {

struct StoredProgram {
  std::string request;                  // the document that the translator answered
  std::string identity;                 // the translator's
  shader::ShaderIncludeTexts includes;  // every file that it read, or looked for in vain
  shader::TranslatorShaderOutput output;
};

// Where the programs of a wallpaper lie in the cache folder, once it was shown.
std::string StoredProgramFolder(std::string_view sceneId);

// Whether the translator would answer the same again: the request, its build and every included file are as they were.
bool StillHolds(const StoredProgram& program, std::string_view request, std::string_view identity,
                std::size_t unitCount, const TranslatorCompileEnv& env);

std::string StoredProgramToJson(const StoredProgram& program);

// True when the whole text was written.
bool WriteProgramFile(const fs::VFS& vfs, const std::string& path, std::string_view text);

// Null for a file that is missing, too large, damaged or of another form.
std::shared_ptr<const StoredProgram> ReadProgramFile(const fs::VFS& vfs, const std::string& path);

}  // namespace zadaradud
