#include "Scene/Parse/Layers/ScriptSources.h"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace zadaradud {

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

}  // namespace zadaradud
