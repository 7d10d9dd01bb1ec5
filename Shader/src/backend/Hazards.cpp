#include "backend/Hazards.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "backend/Directives.h"
#include "backend/Words.h"
#include "source/Characters.h"

namespace xlat::backend {
namespace {

bool undefines_preamble(std::string_view glsl) {
  if (glsl.find("undef") == glsl.npos && glsl.find('\\') == glsl.npos) return false;
  return std::ranges::any_of(directives_of(glsl), [](const Directive& directive) {
    return directive.name == "undef" &&
           (directive.argument.starts_with("gl_VertexID") || directive.argument.starts_with("gl_InstanceID"));
  });
}

// A block may not share its name with an array; the library notices that only for some arrays.
bool redeclares_block_as_array(std::string_view glsl) {
  const std::vector<std::string_view> words = words_of(glsl, "{[);:=,");
  std::unordered_set<std::string_view> blocks;
  for (std::size_t i = 1; i < words.size(); ++i)
    if (words[i] == "{" && characters::begins_name(words[i - 1][0]) && words[i - 1] != "else" && words[i - 1] != "do" &&
        (i < 2 || words[i - 2] != "struct"))
      blocks.insert(words[i - 1]);
  for (std::size_t i = 1; i < words.size(); ++i)
    if (words[i] == "[" && blocks.contains(words[i - 1])) return true;
  return false;
}

}  // namespace

std::optional<std::string> find_hazard(std::string_view glsl) {
  if (undefines_preamble(glsl)) return "'#undef' : names beginning with \"gl_\" cannot be undefined";
  if (redeclares_block_as_array(glsl)) return "the name of a block is used for an array as well";
  return std::nullopt;
}

}  // namespace xlat::backend
