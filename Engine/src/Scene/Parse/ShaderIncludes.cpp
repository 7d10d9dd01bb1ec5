#include "Scene/Parse/ShaderIncludes.h"

#include "Fs/VFS.h"

namespace zadaradud {
namespace {

std::optional<std::string> ReadQuietly(const fs::VFS& vfs, std::string_view path) {
  const auto place = vfs.Locate(path);
  const auto file = place ? place->mount->fs->Open(place->path) : nullptr;
  if (!file) return std::nullopt;
  return file->ReadAllStr();
}

}  // namespace

std::optional<std::string> ReadInclude(const TranslatorCompileEnv& env, std::string_view name) {
  if (env.replay) {
    const auto kept = env.replay->find(name);
    return kept == env.replay->end() ? std::nullopt : kept->second;
  }
  if (!env.vfs) return std::nullopt;
  if (auto text = ReadQuietly(*env.vfs, "/assets/shaders/" + std::string(name))) return text;
  if (name.starts_with("/assets/")) return ReadQuietly(*env.vfs, name);
  return std::nullopt;
}

}  // namespace zadaradud
