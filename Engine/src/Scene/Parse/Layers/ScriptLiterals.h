// What the texts of a document's scripts mention. Scripts look layers up by name or id, so hidden layers that they
// mention are built all the same. Nothing of a script is run or understood.
#pragma once

#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "Utils/StringMap.h"

namespace zadaradud {

// Every text under a key "script", at any depth; they point into the document.
using ScriptSources = std::vector<const std::string*>;
void CollectScriptSources(const nlohmann::json& value, ScriptSources& out);
bool MentionedIn(const ScriptSources& scripts, std::string_view text);

struct ScriptLiteralSet {
  StringSet literals;                         // everything between quotes, and what a template begins with
  std::unordered_set<std::int32_t> layerIds;  // numbers that may be ids; none when no script asks for a layer by id
  bool createsLayers = false;
  bool listsLayers = false;  // some script goes through all layers, or those of a group, and needs no names
};

ScriptLiteralSet ReadScriptLiterals(const ScriptSources& scripts);

}  // namespace zadaradud
