#include "Project/ProjectManifest.h"

#include <nlohmann/json.hpp>
#include <string_view>
#include <utility>

#include "Fs/FoldedNames.h"
#include "Project/ProjectFile.h"
#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using nlohmann::json;

constexpr ZadaradudProjectType kNamedTypes[] = {ZadaradudProjectType::Scene, ZadaradudProjectType::Video,
                                                ZadaradudProjectType::Web};

ZadaradudProjectType TypeFromWord(std::string_view word) {
  for (const ZadaradudProjectType type : kNamedTypes)
    if (fs::Folded(word) == ToString(type)) return type;
  return ZadaradudProjectType::Unknown;
}

std::string WorkshopIdFrom(const json& value) {
  if (value.is_string()) return value.get<std::string>();
  return value.is_number_integer() ? value.dump() : std::string();
}

// What is wrong with the project; empty when `manifest` was filled.
std::string Read(const std::string& path, ProjectManifest& manifest) {
  if (path.empty()) return "project path must not be empty";
  const auto text = ReadProjectFile(path);
  if (!text) return "can't read project file: " + path;
  json project;
  if (std::string problem = ParseJsonStrictly(*text, project); !problem.empty()) return problem;
  if (!project.is_object()) return {};

  if (const auto type = project.find("type"); type != project.end()) {
    if (!type->is_string()) return "project type must be a string";
    manifest.type = TypeFromWord(type->get_ref<const std::string&>());
  }
  if (const auto file = project.find("file"); file != project.end()) {
    if (!file->is_string()) return "project file entry must be a string";
    manifest.file = file->get_ref<const std::string&>();
  }
  if (const auto id = project.find("workshopid"); id != project.end()) manifest.workshopId = WorkshopIdFrom(*id);
  return {};
}

}  // namespace

const char* ToString(ZadaradudProjectType type) {
  switch (type) {
    case ZadaradudProjectType::Scene:
      return "scene";
    case ZadaradudProjectType::Video:
      return "video";
    case ZadaradudProjectType::Web:
      return "web";
    default:
      return "unknown";
  }
}

bool ParseProjectManifest(const std::string& path, ProjectManifest* output, std::string* error) {
  ProjectManifest manifest;
  std::string problem = Read(path, manifest);
  if (problem.empty() && !output) problem = "project manifest output must not be null";
  if (problem.empty()) {
    *output = std::move(manifest);
    return true;
  }
  ZLOG_ERROR("project manifest: %s", problem.c_str());
  if (error) *error = std::move(problem);
  return false;
}

}  // namespace zadaradud
