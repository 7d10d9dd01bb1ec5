#include "Scene/Parse/Shaders/ShaderTexts.h"

#include "Fs/VFS.h"
#include "Scene/Parse/Shaders/ThreadShaderState.h"

namespace zadaradud {
namespace {

std::optional<std::string> ReadQuietly(const fs::VFS& vfs, std::string_view path) {
  const auto place = vfs.Locate(path);
  const auto file = place ? place->mount->fs->Open(place->path) : nullptr;
  if (!file) return std::nullopt;
  return file->ReadAllStr();
}

}  // namespace

std::optional<std::string> ReadShaderText(const fs::VFS& vfs, std::string_view path) {
  auto& known = ThreadShaderState::OfThisThread().texts;
  if (!known) return ReadQuietly(vfs, path);
  if (const auto* text = Find(*known, path)) return *text;
  return known->emplace(path, ReadQuietly(vfs, path)).first->second;
}

}  // namespace zadaradud
