#include "Scene/Parse/Layers/ScriptLiterals.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <nlohmann/json.hpp>

namespace zadaradud {
namespace {

void ReadQuotedLiterals(std::string_view script, StringSet& literals) {
  std::string literal;
  for (std::size_t i = 0; i < script.size(); ++i) {
    const char quote = script[i];
    if (quote != '"' && quote != '\'' && quote != '`') continue;
    literal.clear();
    for (++i; i < script.size() && script[i] != quote && script[i] != '\n'; ++i) {
      if (script[i] == '\\' && i + 1 < script.size()) ++i;
      literal += script[i];
    }
    if (i == script.size() || script[i] != quote) continue;
    literals.insert(literal);
    if (quote == '`') literals.insert(literal.substr(0, literal.find("${")));
  }
}

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

bool ContinuesWord(char c) {
  return IsDigit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '$' || c == '_' || c == '.';
}

void ReadNumbers(std::string_view script, std::unordered_set<std::int32_t>& numbers) {
  constexpr std::size_t kMostDigits = 10;
  for (std::size_t end = 0; end < script.size(); ++end) {
    const std::size_t start = end;
    while (end < script.size() && IsDigit(script[end])) ++end;
    if (end == start || end - start > kMostDigits) continue;
    if (start > 0 && ContinuesWord(script[start - 1])) continue;
    if (end < script.size() && ContinuesWord(script[end])) continue;
    std::int64_t number = 0;
    std::from_chars(script.data() + start, script.data() + end, number);
    if (number >= 1 && number <= std::numeric_limits<std::int32_t>::max())
      numbers.insert(static_cast<std::int32_t>(number));
  }
}

}  // namespace

void CollectScriptSources(const nlohmann::json& value, ScriptSources& out) {
  if (value.is_object()) {
    for (const auto& [key, member] : value.get_ref<const nlohmann::json::object_t&>()) {
      if (key == "script" && member.is_string())
        out.push_back(&member.get_ref<const std::string&>());
      else if (member.is_structured())
        CollectScriptSources(member, out);
    }
  } else if (value.is_array()) {
    for (const nlohmann::json& element : value) CollectScriptSources(element, out);
  }
}

bool MentionedIn(const ScriptSources& scripts, std::string_view text) {
  return std::ranges::any_of(scripts, [&](const std::string* script) { return script->find(text) != script->npos; });
}

ScriptLiteralSet ReadScriptLiterals(const ScriptSources& scripts) {
  ScriptLiteralSet set;
  set.createsLayers = MentionedIn(scripts, "createLayer");
  set.listsLayers = MentionedIn(scripts, "enumerateLayers") || MentionedIn(scripts, "getLayerCount") ||
                    MentionedIn(scripts, "getChildren");
  const bool asksForIds = MentionedIn(scripts, "getLayerByID");
  for (const std::string* script : scripts) {
    ReadQuotedLiterals(*script, set.literals);
    if (asksForIds) ReadNumbers(*script, set.layerIds);
  }
  return set;
}

}  // namespace zadaradud
