#include "Project/ProjectFile.h"

#include <filesystem>
#include <fstream>
#include <sstream>
#include <utility>

namespace zadaradud {

std::optional<std::string> ReadProjectFile(const std::string& path) {
  // A link in a wallpaper may lead to a device, whose bytes would fill the memory.
  std::error_code error;
  if (std::filesystem::is_character_file(path, error)) return std::nullopt;
  std::ifstream file(path, std::ios::binary);
  if (!file) return std::nullopt;
  std::ostringstream text;
  // Copying nothing counts as a failure of `text`, not of the file.
  if (file.peek() != std::ifstream::traits_type::eof()) text << file.rdbuf();
  if (file.bad() || text.bad()) return std::nullopt;
  return std::move(text).str();
}

}  // namespace zadaradud
