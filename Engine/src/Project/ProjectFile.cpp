#include "Project/ProjectFile.h"

#include <fstream>
#include <nlohmann/json.hpp>
#include <sstream>

#include "Utils/Json.h"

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

bool ParseProjectDocument(std::string_view text, nlohmann::json& out, std::string& error) {
  if (!JsonNestsWithin(text)) {
    error = "it nests deeper than " + std::to_string(kMaxJsonDepth) + " levels";
    return false;
  }
  try {
    out = nlohmann::json::parse(text);
    return true;
  } catch (const nlohmann::json::exception& problem) {
    error = problem.what();
    return false;
  }
}

}  // namespace zadaradud
