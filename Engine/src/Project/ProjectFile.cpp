#include "Project/ProjectFile.h"

#include <fstream>
#include <sstream>
#include <utility>

namespace zadaradud {

std::optional<std::string> ReadProjectFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) return std::nullopt;
  std::ostringstream text;
  // Copying nothing counts as a failure of `text`, not of the file.
  if (file.peek() != std::ifstream::traits_type::eof()) text << file.rdbuf();
  if (file.bad() || text.bad()) return std::nullopt;
  return std::move(text).str();
}

}  // namespace zadaradud
