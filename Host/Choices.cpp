#include "Choices.h"

#include <charconv>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>
#include <sstream>

namespace host {
namespace {

using nlohmann::json;

const json& Member(const json& object, const std::string& name) {
  static const json none;
  const auto found = object.find(name);
  return found == object.end() ? none : *found;
}

// What is wrong with the file is for the engine to say.
json ReadProject(const std::string& source) {
  const std::filesystem::path path = std::filesystem::path(source).parent_path() / "project.json";
  std::error_code ignored;
  if (!std::filesystem::is_regular_file(path, ignored)) return {};
  return json::parse(std::ifstream(path), nullptr, false);
}

std::optional<double> ReadNumber(const std::string& text) {
  double number = 0;
  const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (problem != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return std::isfinite(static_cast<float>(number)) ? std::optional(number) : std::nullopt;
}

std::optional<bool> ReadSwitch(const std::string& text) {
  if (text == "true" || text == "on" || text == "yes" || text == "1") return true;
  if (text == "false" || text == "off" || text == "no" || text == "0") return false;
  return std::nullopt;
}

bool IsColour(const std::string& text) {
  std::istringstream words(text);
  int count = 0;
  for (std::string word; words >> word; ++count)
    if (!ReadNumber(word)) return false;
  return count == 3;
}

// Empty when the text is one of them, or the property has none.
std::string OptionsMissed(const json& property, const std::string& text) {
  const json& options = Member(property, "options");
  std::string all;
  if (!options.is_array()) return all;
  for (const json& option : options) {
    const json& value = Member(option, "value");
    if (value.is_null() || value.is_structured()) continue;
    const std::string shown = value.is_string() ? value.get<std::string>() : value.dump();
    if (shown == text || (value.is_number() && ReadNumber(text) == value.get<double>())) return {};
    all += (all.empty() ? "one of " : ", ") + shown;
  }
  return all;
}

// Null when the text does not fit; `form` then says what would.
json ReadChoice(const json& property, const std::string& text, std::string& form) {
  if (form = OptionsMissed(property, text); !form.empty()) return {};
  const json& value = Member(property, "value");
  if (value.is_boolean()) {
    form = "on or off";
    return ReadSwitch(text) ? json(*ReadSwitch(text)) : json();
  }
  if (value.is_number() && (ReadNumber(text) || !property.contains("options"))) {
    form = "a number, such as " + value.dump();
    return ReadNumber(text) ? json(*ReadNumber(text)) : json();
  }
  form = "red, green and blue from 0 to 1, such as \"0 0.5 1\"";
  return Member(property, "type") != "color" || IsColour(text) ? json(text) : json();
}

}  // namespace

std::optional<std::string> ChoicesJson(const std::string& source, const Options& options, std::string& error) {
  const json project = options.properties.empty() ? json() : ReadProject(source);
  const json& properties = Member(Member(project, "general"), "properties");
  json choices = json::object();
  for (const auto& [name, text] : options.properties) {
    std::string form;
    if (!(choices[name] = ReadChoice(Member(properties, name), text, form)).is_null()) continue;
    error = "\"" + text + "\" does not fit the property " + name + ", which takes " + form;
    return std::nullopt;
  }
  return choices.dump(-1, ' ', false, json::error_handler_t::replace);
}

}  // namespace host
