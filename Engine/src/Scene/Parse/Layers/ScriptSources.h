// The scripts of a document. Nothing of them is run or understood.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>
#include <vector>

namespace zadaradud {

// Every text under a key "script", at any depth; they point into the document.
using ScriptSources = std::vector<const std::string*>;
void CollectScriptSources(const nlohmann::json& value, ScriptSources& out);
bool MentionedIn(const ScriptSources& scripts, std::string_view text);

}  // namespace zadaradud
