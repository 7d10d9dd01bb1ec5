#include "Project/ProjectProperties.h"

#include <nlohmann/json.hpp>
#include <utility>

#include "Project/ProjectFile.h"
#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using nlohmann::json;

// By what the value is, not by the type that the property declares.
RuntimeScalarValue ValueFromJson(const json& value) {
  if (value.is_boolean()) return RuntimeScalarValue::Bool(value.get<bool>());
  if (value.is_number()) return RuntimeScalarValue::Float(static_cast<float>(value.get<double>()));
  if (value.is_string()) return RuntimeScalarValue::String(value.get<std::string>());
  if (value.is_null()) return RuntimeScalarValue::String({});
  return RuntimeScalarValue::String(value.dump(-1, ' ', false, json::error_handler_t::replace));
}

const json* Object(const json& parent, const char* key) {
  if (!parent.is_object()) return nullptr;
  const auto member = parent.find(key);
  return member != parent.end() && member->is_object() ? &*member : nullptr;
}

// What is wrong; empty when `properties` was filled.
std::string ReadProject(const std::string& path, PropertyMap& properties) {
  if (path.empty()) return "project path must not be empty";
  const auto text = ReadProjectFile(path);
  if (!text) return "can't read project file: " + path;
  json project;
  if (std::string problem = ParseJsonStrictly(*text, project); !problem.empty()) return problem;
  // A wallpaper without settings is as good as any.
  if (project.is_object() && !project.contains("general")) return {};
  const json* general = Object(project, "general");
  if (!general) return "project has no general object: " + path;
  if (!general->contains("properties")) return {};
  const json* entries = Object(*general, "properties");
  if (!entries) return "project has no general.properties object: " + path;
  for (const auto& [name, entry] : entries->items()) {
    if (!entry.is_object()) continue;
    if (const auto value = entry.find("value"); value != entry.end()) properties[name] = ValueFromJson(*value);
  }
  return {};
}

std::string ReadOverrides(std::string_view document, PropertyMap& properties) {
  json choices;
  if (std::string problem = ParseJsonStrictly(document, choices); !problem.empty()) return problem;
  if (!choices.is_object()) return "property document must be a JSON object";
  for (const auto& [name, value] : choices.items()) properties[name] = ValueFromJson(value);
  return {};
}

bool Finish(std::string problem, PropertyMap&& properties, PropertyMap* output, std::string* error) {
  if (problem.empty() && !output) problem = "property table output must not be null";
  if (problem.empty()) {
    *output = std::move(properties);
    return true;
  }
  ZLOG_ERROR("project properties: %s", problem.c_str());
  if (error) *error = std::move(problem);
  return false;
}

}  // namespace

bool ParseProjectProperties(const std::string& path, PropertyMap* output, std::string* error) {
  PropertyMap properties;
  std::string problem = ReadProject(path, properties);
  return Finish(std::move(problem), std::move(properties), output, error);
}

bool ParseFlatProjectPropertyOverrideJson(std::string_view document, PropertyMap* output, std::string* error) {
  PropertyMap properties;
  std::string problem = ReadOverrides(document, properties);
  return Finish(std::move(problem), std::move(properties), output, error);
}

PropertyMap MergeProjectProperties(const PropertyMap& base, const PropertyMap& overrides) {
  PropertyMap merged = base;
  for (const auto& [name, value] : overrides) merged.insert_or_assign(name, value);
  return merged;
}

}  // namespace zadaradud
